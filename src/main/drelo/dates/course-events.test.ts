/*
 * Takes a student's course through enrolment and later sync passes, and checks which dated events
 * reach the snapshot and how often the model is asked for them. Each test opens its student
 * through the same helper, then edits `outside.lms` or replaces `model.answer`; the next `enrol()`
 * or `pass()` picks that up. `model.prompts` grows with each question, so its length before and
 * after a step shows whether the stored answer was enough.
 */
import { assert, expect, onTestFinished, test, vi } from 'vitest';
import type { DreloSnapshot } from '#contracts/drelo';
import { openSync } from '../../../../test/open-sync.ts';
import { checked } from '../../local/checked.ts';
import { changedDeadlines } from '../../mac/notification-plan.ts';
import { calendarSchema } from './schemas.ts';

async function openConsentingStudent(now?: Date) {
  // Only `Date` is faked: timers stay real, so a time limit or a wait during the sync still runs
  // out.
  if (now) vi.useFakeTimers({ toFake: ['Date'], now });
  onTestFinished(() => void vi.useRealTimers());
  const student = await openSync({ now, catalog: true });
  // The account has to be set before consent is given, as consent holds for one account: after a
  // switch, `setCalendarAI(true)` is needed again.
  student.machine.chatgptAccount = 'garam';
  for (const { lists } of student.outside.lms.courses) lists.files.length = lists.modules.length = 0;
  await student.sync.setCalendarAI(true);
  return student;
}

const titled = ({ events }: DreloSnapshot, title: string) => events.filter((event) => event.title === title);
const LAB = 'Lab report: RC filters';

test.each(['2026-01-01', '2026-02-28', '2026-07-20', '2026-12-31'])(
  "on %s the semester's dates are all settled, and its timetable is filled",
  async (day) => {
    await using student = await openConsentingStudent(new Date(day));
    const { events } = await student.enrol(5);
    const announced = events.filter(({ id }) => !id.startsWith('due:'));
    // Sorting makes the order of events irrelevant. With 17 expected in all, a single event left
    // in `review` fails the test.
    expect(announced.map(({ status }) => status).sort()).toEqual([
      ...Array(3).fill('cancelled'),
      ...Array(14).fill('confirmed'),
    ]);
    expect(announced.filter((event) => event.supersedesSourceId)).toHaveLength(4);
    expect(student.database.rows('course_meetings', 'WHERE room IS NOT NULL')).toHaveLength(9);
  },
);

test('a week without class is an event for each class in it', async () => {
  await using student = await openConsentingStudent(new Date('2026-04-05'));
  const { model, outside } = student;
  const evidence = 'No class April 20-24';
  outside.lms.courses[0]?.lists.announcements.push({
    id: 9001,
    title: 'Away',
    message: evidence,
    posted_at: '2026-04-05T00:00:00Z',
  });
  model.answer = (prompt) => {
    const sourceId = /"id":"([^"]+:announcement:9001)"/.exec(prompt)?.[1];
    const claim = {
      key: 'away',
      title: 'No class',
      date: '2026-04-20',
      time: null,
      kind: 'class',
      detail: '',
    };
    return { events: [{ ...claim, sourceId, evidence, status: 'cancelled', supersedesSourceId: null }] };
  };
  // The answer gives only Monday 20 April, while its quote spans five days. The 20th and 22nd are
  // class days and stay; `onClassDays` drops a day without class once the same quote has an event
  // on a class day.
  const days = titled(await student.enrol(), 'No class').map(({ date, status }) => [date, status]);
  expect(days).toEqual([
    ['2026-04-20', 'cancelled'],
    ['2026-04-22', 'cancelled'],
  ]);
});

test('the model is asked only with consent, and again only when the evidence or the account is another', async () => {
  await using student = await openConsentingStudent();
  const { model, machine, sync, outside } = student;
  await student.enrol();
  const asked = model.prompts.length;
  expect(model.prompts[0]).not.toContain('Drelo assignment due_at');
  // With the same sources the signature equals the cached one, so the cached events are shown
  // again.
  await student.pass();
  expect(model.prompts).toHaveLength(asked);

  outside.lms.courses[0]?.lists.announcements.push({ id: 9001, title: 'News', message: 'Hello' });
  await student.pass();
  expect(model.prompts).toHaveLength(asked + 1);

  // The signature leaves the account out, so the exam stays visible after the switch. The digest
  // of the question includes it, so the answer saved for the first account can't serve the second.
  machine.chatgptAccount = 'mina';
  expect(titled(await student.pass(), 'Final exam')).toMatchObject([{ status: 'confirmed' }]);
  expect(model.prompts).toHaveLength(asked + 1);
  await sync.setCalendarAI(true);
  await sync.idle();
  expect(model.prompts).toHaveLength(asked + 2);
});

test('what is done stays so when the model names it otherwise after a restart', async () => {
  await using student = await openConsentingStudent();
  const { model, outside } = student;
  const [exam] = titled(await student.enrol(), 'Final exam');
  assert(exam);
  student.sync.setEventCompleted(exam.id, true);
  const asked = model.prompts.length;
  await student.restart();
  await student.pass();
  expect(model.prompts).toHaveLength(asked);

  const answer = model.answer;
  model.answer = (prompt) =>
    JSON.parse(
      JSON.stringify(answer(prompt))
        .replaceAll('"key":"', '"key":"the-')
        .replaceAll('"title":"Final exam"', '"title":"Last exam"'),
    );
  // Without a changed source the stored answer would be used again, and the new names would never
  // arrive.
  outside.lms.courses[0]?.lists.announcements.push({ id: 9001, title: 'News', message: 'Hello' });
  // Key and title differ now, but `likenessOf` still gives 2 for the same day and 2 for the same
  // source. That just reaches `ENOUGH`, so the old id stays, and the mark with it.
  const after = titled(await student.pass(), 'Last exam');
  expect(after).toMatchObject([{ id: exam.id, completedAt: expect.any(String) }]);
});

test('a text that is too long for the model is left out alone, and what it said before stays', async () => {
  await using student = await openConsentingStudent();
  const { model, outside } = student;
  const { record } = outside.lms.courses[0] ?? {};
  assert(record);
  const syllabus = record.syllabus_body;
  const answer = model.answer;
  model.answer = async (prompt) => {
    const { events } = checked(calendarSchema, await answer(prompt));
    const id = /"id":"([^"]+:syllabus:\d+)"/.exec(prompt)?.[1];
    const [exam] = events;
    // Without the syllabus in the prompt no talk is added, so in the second pass it can only come
    // from the saved answer.
    if (!id || !exam) return { events };
    const talk = { key: 'talk', title: 'Talk', date: '2027-05-04', evidence: 'The talk is on 2027-05-04.' };
    return { events: [...events, { ...exam, ...talk, time: null, sourceId: id, supersedesSourceId: null }] };
  };
  record.syllabus_body = `${syllabus}<p>The talk is on 2027-05-04.</p>`;
  expect(titled(await student.enrol(), 'Talk')).toHaveLength(1);
  // 31 characters times 8000 are 248,000, above the limit of 240,000 for all evidence, so
  // `withoutLongest` removes the syllabus first.
  record.syllabus_body += 'Read the chapter before class. '.repeat(8000);
  const state = await student.pass();
  expect(model.prompts.at(-1)).not.toContain(':syllabus:');
  expect(state.calendarError).toBeNull();
  expect(['Talk', 'Final exam'].map((title) => titled(state, title)[0]?.status)).toEqual([
    'confirmed',
    'confirmed',
  ]);
});

test("while the model fails, an edited announcement's date is in doubt; then one change is told", async () => {
  await using student = await openConsentingStudent();
  const { model, news, outside } = student;
  const first = await student.enrol();
  const changes: unknown[] = [];
  // Set after `enrol()`, so the deadlines first found there aren't among the changes.
  news.deadlines = (_, before, after, sources) =>
    changes.push(...changedDeadlines(before, after, sources, 0));
  news.announcement = vi.fn();
  const post = outside.lms.courses[0]?.lists.announcements[2] ?? {};
  post.message = String(post.message).replace('18:00', '20:00');
  const answer = model.answer;
  // Prose doesn't fit the schema, so the reading fails while the rest of the sync succeeds.
  model.answer = () => 'Here are the dates!';

  const failed = await student.pass();
  expect(failed).toMatchObject({
    error: null,
    calendarError: expect.stringContaining('could not be checked'),
  });
  // The post's revision no longer matches the cached one, which puts its event in doubt but keeps
  // the date.
  expect(titled(failed, LAB)).toMatchObject([
    { status: 'review', doubt: 'edited', date: titled(first, LAB)[0]?.date },
  ]);
  for (const title of ['Final exam', 'Problem set 6: Filters']) {
    expect(titled(failed, title)).toEqual(titled(first, title));
  }

  // The replacement works on the JSON text, so it needs `time` directly before `kind`.
  model.answer = (prompt) =>
    JSON.parse(
      JSON.stringify(answer(prompt)).replaceAll(
        '"time":null,"kind":"assignment"',
        '"time":"20:00","kind":"assignment"',
      ),
    );
  await student.pass();
  // One more pass shows that the change isn't told twice.
  expect((await student.pass()).calendarError).toBeNull();
  expect(changes).toMatchObject([{ title: LAB, deadline: { time: '20:00' } }]);
  expect(news.announcement).not.toHaveBeenCalled();
});
