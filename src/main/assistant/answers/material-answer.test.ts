import { describe, expect, test } from 'vitest';
import { openScriptedModel } from '../../../../test/open-scripted-model.ts';
import { pagesIn } from '../../../../test/open-sources.ts';
import { Assistant } from '../index.ts';
import { assistantAnnouncements, assistantAppFacts, localAssistantSources } from '../sources/index.ts';
import { answerCourse } from './course.ts';
import { answerLocalDocument } from './document.ts';

const { signal } = new AbortController();
const region = { page: 4, dataUrl: 'data:image/png;base64,AAAA' };

async function openCourse() {
  const student = await openScriptedModel();
  const { parts, semester } = student;
  const course_id = student.addCourse('Signals', true);
  const lecture = student.addLecture(
    ['Cover', 'Convolution slides one signal', 'Filters of low-pass band-width', 'Sampling', ''],
    {
      course_id,
    },
  );
  const notice = student.addRecord(course_id, 'announcement', {
    text: 'Sign up at https://forms.example/?name=',
  });
  const sources = await localAssistantSources(parts, semester, signal);
  const notices = assistantAnnouncements(parts.store, assistantAppFacts(parts, semester), '');
  const asked = {
    question: 'What is convolution?',
    locale: 'ko',
    signal,
    appData: { search_announcements: notices },
  } as const;
  return {
    ...student,
    course_id,
    notice,
    sources,
    fromPassages: (more = {}) =>
      answerCourse(parts, { ...asked, course: { title: 'Signals', lastSyncedAt: null }, sources, ...more }),
    fromDocument: (more = {}) =>
      answerLocalDocument(parts, { ...asked, documentId: lecture.id, source: sources[0], ...more }),
  };
}

describe('an answer from passages', () => {
  test('cites them and the records, in the language that the caller has judged', async () => {
    const { fromPassages, willReply, calls, notice, sources } = await openCourse();
    const citations = [{ sourceId: sources[0]?.id, excerpt: 'Sampling' }];
    willReply({ text: `A [[record:${notice.id}]] b [[e1]] c [[e4]]`, citations });
    const answer = await fromPassages({ attachment: region });
    expect(answer.text).toBe('A [3] b [2] c [1]');
    expect(answer.citations.map(({ page, sourceId }) => page ?? sourceId)).toEqual([
      4,
      2,
      `announcement:${notice.id}`,
    ]);
    expect(calls()).toMatchObject([
      {
        instructions: expect.stringMatching(/^Reply in Korean/),
        input: { now: expect.stringMatching(/\+09:00$/) },
        attached: [region.dataUrl],
      },
    ]);
  });

  test('confirms a quote in which the model has joined what a line’s end divides', async () => {
    const { fromPassages, willReply, sources } = await openCourse();
    const excerpt = 'low-pass bandwidth';
    willReply({ text: 'A', citations: [{ sourceId: sources[0]?.id, excerpt }] });
    expect((await fromPassages()).citations).toMatchObject([{ page: 3, excerpt }]);
  });

  test.each([
    [{ text: 'A [[e7]]' }, 'outside its supplied evidence'],
    [{ text: 'A [[e1]] [[page:2]]' }, 'outside its supplied evidence'],
    [{ text: 'A [[record:invented]]' }, 'announcement outside'],
    [{ text: 'A', citations: [{ excerpt: 'Never written' }] }, 'could not be verified'],
    [{ text: Array.from({ length: 21 }, (_, index) => `[[e${index + 1}]]`).join(' ') }, 'at most 20'],
    [{ text: 'https://forms.example/?name=Garam [[e1]]' }, 'neither the evidence nor the question'],
  ])('%j is sent back once, and then fails', async (reply, problem) => {
    const { fromPassages, willReply, calls } = await openCourse();
    willReply(reply, reply);
    const appData = { verificationFeedback: 'Link to https://forms.example/?name=Garam' };
    await expect(fromPassages({ appData })).rejects.toThrow(problem);
    expect(calls().map(({ instructions }) => instructions?.includes(problem))).toEqual([false, true]);
  });

  test('stands without a source only when it claims none', async () => {
    const { fromPassages, willReply } = await openCourse();
    willReply(
      { basis: 'general', text: 'In general.' },
      { basis: 'sources', text: 'Trust me.', needsMoreEvidence: true },
    );
    expect(await fromPassages()).toMatchObject({ text: 'In general.', citations: [] });
    expect(await fromPassages()).toMatchObject({
      text: expect.stringContaining('근거를 찾지 못했어요'),
      assistantEvidence: 'unavailable',
      needsMoreEvidence: true,
    });
  });

  test('about one synced course needs the course, and something to read in it', async () => {
    const { parts, course_id, addCourse, willReply, calls } = await openCourse();
    const ask = (courseId: string) =>
      new Assistant(parts).askCourse({ courseId, question: '신청은 어디서 해요?', locale: 'en' }, signal);
    await expect(ask(addCourse('By hand'))).rejects.toThrow('Choose a synced course.');
    await expect(ask(addCourse('Empty', true))).rejects.toThrow('No readable course sources');
    willReply(
      { text: '여기예요: https://forms.example/?name= [[e1]]' },
      { basis: 'general', text: 'Anywhere.' },
    );
    expect((await ask(course_id)).text).toBe('여기예요: https://forms.example/?name= [1]');
    expect((await ask(course_id)).text).toContain('근거를 찾지 못했어요');
    expect(calls()).toHaveLength(2);
  });
});

describe('an answer from one PDF', () => {
  test('gets the chosen pages alone, and links to them', async () => {
    const { fromDocument, willReply, calls, notice } = await openCourse();
    willReply({ text: `[[page:4]] [[record:${notice.id}]]`, pages: [4, 5] });
    const answer = await fromDocument({ question: 'Explain page 5', attachment: region });
    expect(answer).toMatchObject({
      text: '[Page 4](slide:4) [3]',
      materialEvidence: [{ page: 4, excerpt: 'Sampling' }],
    });
    expect(answer.originalPdfEvidence.map(({ bytes }) => pagesIn(bytes))).toEqual([['Sampling', '']]);
    expect(calls()).toMatchObject([
      { input: { originalPages: [4, 5], canSearchCourse: false }, attached: ['PDF', region.dataUrl] },
    ]);
  });

  test('gets all pages when those around the hits were not enough, unless the student has named some', async () => {
    const { fromDocument, willReply, calls } = await openCourse();
    for (const more of [{}, { isBroad: true }, { isBroad: true, question: 'What is on page 2?' }]) {
      willReply({ text: 'This.', pages: [2] });
      await fromDocument(more);
    }
    expect(calls()).toMatchObject(
      [[1, 2, 3, 4], [1, 2, 3, 4, 5], [2]].map((originalPages) => ({ input: { originalPages } })),
    );
  });

  test.each([
    [{ text: '[[page:2]]', pages: [2] }, 'outside its supplied original pages'],
    [{ text: 'Trust me.' }, 'needs a supplied physical page'],
    [{ text: ' ', basis: 'unavailable' }, 'has no text'],
  ])('%j is corrected', async (reply, problem) => {
    const { fromDocument, willReply, calls } = await openCourse();
    willReply(reply, { text: 'Right.', pages: [3] });
    expect((await fromDocument({ question: 'page 3' })).text).toBe('Right. [1]');
    expect(calls()[1]?.instructions).toContain(problem);
  });
});
