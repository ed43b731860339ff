import { randomUUID } from 'node:crypto';
import { afterAll, describe, expect, onTestFinished, test, vi } from 'vitest';
import type { AssistantScope } from '#contracts/assistant';
import { about, type ModelCall, openAssistant, titlesOf } from '../../../../test/open-assistant.ts';
import { textPdf } from '../../../../test/pdfs/index.ts';
import { generalPlan } from '../../../../test/stand-ins/answers/assistant/plan.ts';

const student = await openAssistant();
afterAll(() => student[Symbol.asyncDispose]());

const { chat, inCourse, lecture, reply, steps, database, signals, quantum } = student;
const { store } = student.parts;

describe('a course that isn’t selected', () => {
  const magnets = 'What happens with three magnets in a row?';
  const wasRead = ({ input }: ModelCall) =>
    /silver atoms|Short quiz on spin|Spin one half/.test(JSON.stringify(input));

  function untick(id: string): void {
    const course = store.courses().find((one) => one.id === id) ?? expect.unreachable();
    store.saveCourse({ ...course, selected: false });
    onTestFinished(() => store.saveCourse(course));
  }

  test.each<[object, string]>([
    [
      about('within_scope', quantum),
      'Your question is about Quantum Physics I, but the selected course is Signals and Systems.',
    ],
    [{ courseIds: [quantum] }, 'Your question is about Quantum Physics I'],
    [about('outside_scope'), 'That request is outside the selected course or file.'],
    [about('ambiguous'), 'Which course do you mean?'],
    [about('within_scope', randomUUID()), 'The course context referenced an unknown course identity.'],
    [{ courseIds: [randomUUID()] }, 'The plan referenced a course outside the selected scope.'],
  ])('ends the turn when the plan says %j', async (plan, said) => {
    const { ask } = inCourse(signals);
    reply('plan', plan);
    expect(await ask(magnets).then(({ text }) => text, String)).toContain(said);
    expect(steps()).toEqual(['plan']);
  });

  test('is never read, whichever way leads to it', async () => {
    const read = vi.spyOn(student.parts.textIndex, 'read');
    const spin = lecture('Spin');
    const sourceScopes = [
      { kind: 'document' as const, id: spin.id },
      { kind: 'course' as const, id: quantum },
    ];
    await inCourse(signals).ask(magnets, { sourceScopes });
    expect(student.calls.filter(wasRead)).toEqual([]);

    untick(quantum);
    for (const scope of [
      undefined,
      { kind: 'course' as const, id: quantum },
      { kind: 'folder' as const, id: spin.folder_id ?? '' },
    ]) {
      const { ask } = chat(scope);
      for (const question of [magnets, 'When is the quiz?', 'Summarise the last two', 'What did I write?'])
        await ask(question);
      expect(student.calls.filter(wasRead)).toEqual([]);
    }
    expect(read.mock.calls.filter(([{ id }]) => id === spin.id)).toEqual([]);
  });

  test('takes its earlier answers with it', async () => {
    const { ask } = chat();
    await ask(magnets);
    expect((await ask('Where is that from?')).text).toMatch(/^- .*Spin one half, page \d+ \[1\]/);
    untick(quantum);
    expect((await ask('Make it shorter')).text).toMatch(/^Which earlier answer should I use\?/);
  });
});

test('a class that was added by hand has files, notes and hours, and no records of the site', async () => {
  const { user_id, term_id } = database.find('courses', signals) ?? expect.unreachable();
  const { id } = database.mutate('courses', { user_id, term_id, title: 'Pottery', in_timetable: true });
  const kilns = student.addLecture(await textPdf({ lines: ['Glaze melts'] }), {
    title: 'Kilns',
    course_id: id,
  });
  const texts = [{ id: randomUUID(), x: 0, y: 0, text: 'fire it twice', color: '#111111', fontSize: 14 }];
  database.mutate('annotations', { document_id: kilns.id, page_no: 1, texts });
  const hours = { course_id: id, day_of_week: 0, starts_at: '19:00', ends_at: '21:00' };
  database.mutate('course_meetings', hours);

  for (const { ask } of [chat(), inCourse(id)]) {
    expect((await ask('What is due in Pottery?')).text).toMatch(/^I found nothing about that/);
    expect(titlesOf(await ask('What melts?'))).toEqual(['Kilns']);
    expect(titlesOf(await ask('Make it shorter'))).toEqual(['Kilns']);
    expect((await ask('What did I write?')).text).toContain('fire it twice');
    await ask('When is Pottery?');
    const [answer] = student.callsOf('records').slice(-1);
    expect(answer?.input.tools.read_schedule.meetings).toMatchObject([{ courseId: id, day: 'Monday' }]);
  }
  expect((await chat().ask('How many courses do I have?')).text).toContain('3 saved courses');
});

test('a file that lies in no course is there in every semester, and in none of its courses', async () => {
  const pdf = await textPdf({ lines: ['Wear goggles'] });
  for (let day = 10; day < 30; day++)
    student.addLecture(pdf, { title: `${day}`, course_id: null, created_at: `2020-01-${day}` });
  const title = 'Just added';
  student.addLecture(pdf, { title, course_id: null });
  const hasIt = (list: { title: string }[] = []) => list.some((one) => one.title === title);
  const found = { ...generalPlan(), intent: 'personal', tools: ['find_files'], fileQuery: '' };
  const retrieve = { decision: 'retrieve', gap: 'the others', tools: ['find_files'], text: '' };

  /** Whether the planner sees it, and then each draft: as found, and as something to look for. */
  async function seen(scope?: AssistantScope, plan?: object, ...drafts: object[]) {
    const { ask } = chat(scope);
    reply('plan', { ...found, ...plan });
    reply('records', ...drafts);
    await ask('What is in there?');
    const [planner] = student.callsOf('plan');
    const answers = student.callsOf('records').map(({ input }) => input);
    for (const { totalMatches, ofCourses } of answers.map(({ tools }) => tools.find_files))
      expect(ofCourses.reduce((sum: number, { matches }: { matches: number }) => sum + matches, 0)).toBe(
        totalMatches,
      );
    return [
      hasIt(planner?.input.savedFileTitles),
      ...answers.map(({ tools, available }) => [hasIt(tools.find_files.files), hasIt(available.localFiles)]),
    ];
  }
  const [yes, no] = [
    [true, true],
    [false, false],
  ];
  expect(await seen()).toEqual([true, yes]);
  expect(await seen({ kind: 'semester', term: '2020-fall' })).toEqual([true, yes]);
  expect(await seen({ kind: 'course', id: signals })).toEqual([false, no]);
  expect(await seen(undefined, { courseIds: [signals, quantum] })).toEqual([true, no]);
  expect(await seen(undefined, { courseIds: [signals] }, retrieve)).toEqual([true, no, yes]);
});
