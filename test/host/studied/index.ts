// What the demo's student has done so far. The stories start without it.
import type { ServiceId, Services } from '#contracts/services';
import type { Row } from '#contracts/tables';
import { termKey } from '#shared/terms';
import { callService } from '../../../src/main/bridge/services.ts';
import type { Host } from '../../../src/main/host.ts';
import type { Serve } from '../../../src/main/platform/port.ts';
import { replaceFlashcardDeckCards } from '../../../src/main/study/procedures.ts';
import { findByText } from '../../stand-ins/answers/lectures.ts';
import { makeCards } from '../../stand-ins/answers/material.ts';
import { semester, termOf, weekdays } from '../../stand-ins/semester.ts';
import { marks } from './handwriting.ts';

const DAY_MS = 24 * 60 * 60_000;
const CONVOLUTION = 'Week 3 - Convolution';
const SPIN = 'Week 6 - Spin one half';

type Lecture = Row<'documents'>;

const termId = () => termKey(termOf(new Date()));

function lectureOf({ database }: Host, title: string): Lecture {
  const [lecture] = database.rows('documents', 'WHERE title = ?', [title]);
  if (!lecture) throw new Error(`The semester has no lecture "${title}".`);
  return lecture;
}

async function call<Id extends ServiceId>(host: Host, id: Id, data: Services[Id]['data']) {
  const answer = (await callService(host, { id, data, locale: 'en' })) as { error?: string };
  if (answer.error) throw new Error(`${id}: ${answer.error}`);
  return answer as Exclude<Services[Id]['answer'], { error: string }>;
}

/** Their rooms are nowhere to be typed. */
async function enterClassHours(host: Host): Promise<void> {
  for (const { title, meetings } of semester.courses) {
    const hours = meetings.map(({ weekday, start, end }) => ({
      dayOfWeek: (weekdays.indexOf(weekday) + 6) % 7,
      startsAt: start,
      endsAt: end,
    }));
    await call(host, 'lib/timetable:addManualCourse', { termId: termId(), title, meetings: hours });
  }
}

/** They reach the PDF when the lecture is first opened. */
function markLectures(host: Host): void {
  for (const [title, pages] of Object.entries(marks)) {
    for (const [page, onPage] of Object.entries(pages)) {
      const row = { document_id: lectureOf(host, title).id, page_no: Number(page), ...onPage };
      host.database.mutate('annotations', row);
    }
  }
}

async function writeNotes(host: Host, lecture: Lecture): Promise<void> {
  const { pageTexts } = await host.textIndex.read(lecture, AbortSignal.timeout(60_000));
  const typedNotes = Object.entries(marks[lecture.title] ?? {}).flatMap(([page, { texts = [] }]) =>
    texts.map(({ text }) => ({ slide: Number(page), text })),
  );
  await call(host, 'lib/notes:generateNotes', {
    documentId: lecture.id,
    imagePaths: [],
    annotationPages: [],
    typedNotes,
    typedNoteCount: typedNotes.length,
    pageTexts,
    style: 'slide-by-slide',
    language: 'en',
  });
}

/** Every third card is known, and comes again in a few days. The others are due. */
function reviewDeck({ database }: Host, lecture: Lecture): void {
  const cards = findByText(lecture.title).flatMap((known) => makeCards(known, 15));
  const deck = { documentId: lecture.id, deckId: crypto.randomUUID(), deckTitle: 'Key ideas', cards };
  for (const { id, position } of replaceFlashcardDeckCards(database, deck)) {
    const due_at = new Date(Date.now() + 3 * DAY_MS).toISOString();
    if (position % 3 === 1) database.update('flashcards', id, { box: 3, reviews: 2, due_at });
  }
}

async function takeExam(host: Host, lecture: Lecture): Promise<void> {
  const { examId } = await call(host, 'lib/mock-exams:createMockExam', {
    title: 'Spin: a first try',
    documentIds: [lecture.id],
    count: 10,
    durationMinutes: 30,
    difficulty: 'mixed',
    questionTypes: ['multiple_choice', 'true_false', 'free_response'],
  });
  const { questions } = await call(host, 'lib/mock-exams:revealMockExamAnswers', { examId });
  const { run } = await call(host, 'lib/mock-exams:startMockExam', { examId, timed: true });
  const responses = Object.fromEntries(
    questions.map(({ id, answer }, index) => [id, index % 4 === 3 ? '' : answer]),
  );
  await call(host, 'lib/mock-exams:submitMockExam', { runId: run.id, responses });
  await call(host, 'lib/mock-exams:gradeMockExamWritten', { runId: run.id });
}

async function askAssistant({ assistant, requests }: Host): Promise<void> {
  const scope = { kind: 'semester', term: termId() } as const;
  const conversationId = crypto.randomUUID();
  for (const question of ['What is due this week?', 'Explain the convolution sum in Signals and Systems']) {
    await requests.run('en', (context) => assistant.ask({ scope, conversationId, question }, context));
  }
}

export async function study(host: Host): Promise<void> {
  const convolution = lectureOf(host, CONVOLUTION);
  markLectures(host);
  reviewDeck(host, convolution);
  await enterClassHours(host);
  await Promise.all([
    writeNotes(host, convolution),
    takeExam(host, lectureOf(host, SPIN)),
    askAssistant(host),
  ]);
}

/** What was read last lies in the browser's storage, so the page gets a script that puts it there once. */
export function withRecentLectures(host: Host, serve: Serve): Serve {
  const lectures = host.database.rows('documents', 'WHERE title IN (?, ?) ORDER BY title', [
    CONVOLUTION,
    SPIN,
  ]);
  if (lectures.length === 0) return serve;
  const ids = lectures.map(({ id }) => id);
  const stored = {
    'mivex:recent-files': JSON.stringify(ids),
    'mivex:recent-document': ids[0],
    ...Object.fromEntries(lectures.map(({ id, course_id }) => [`mivex:recent:${course_id}`, id])),
    [`mivex:pdf:last-page:${ids[0]}`]: '3',
  };
  const script = `if (!localStorage.length) Object.assign(localStorage, ${JSON.stringify(stored)});`;
  return async (request) => {
    if (request.url.endsWith('/recent-lectures.js')) {
      return new Response(script, { headers: { 'content-type': 'text/javascript' } });
    }
    const response = await serve(request);
    if (!response.headers.get('content-type')?.startsWith('text/html')) return response;
    const html = await response.text();
    return new Response(
      html.replace('</head>', '<script src="/recent-lectures.js"></script></head>'),
      response,
    );
  };
}
