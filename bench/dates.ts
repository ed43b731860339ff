// A calendar with 1,000 events, the check of a model's longest answer, and a pass in which nothing has changed.
import { seoulDate } from '#shared/seoul';
import type { Candidate } from '../src/main/drelo/dates/schemas.ts';
import { verifyEvents } from '../src/main/drelo/dates/verify.ts';
import { announcement } from '../test/course-records.ts';
import { openSync } from '../test/open-sync.ts';
import { measuredSemester, openWindow } from '../test/open-window.ts';
import { median, printFigure } from './figure.ts';

const DAY_MS = 86_400_000;

/** From a click at the start of a frame until that frame is drawn. */
async function timeMonthChanges(): Promise<number[]> {
  const times: number[] = [];
  for (let change = 0; change < 32; change++) {
    // Two months on and two back: changes 0 and 1 go forward, 2 and 3 return. After every four the
    // calendar is where it began, and it stays among the months that have events.
    const label = change % 4 < 2 ? 'Next month' : 'Previous month';
    // Gives work left over from the last change time to finish, so that it isn't counted in this
    // one.
    await new Promise((resolve) => setTimeout(resolve, 100));
    await new Promise(requestAnimationFrame);
    const start = performance.now();
    document.querySelector<HTMLElement>(`[aria-label="${label}"]`)?.click();
    await new Promise((resolve) => setTimeout(resolve));
    times.push(performance.now() - start);
  }
  return times;
}

async function measureCalendar(): Promise<void> {
  await using app = await openWindow(measuredSemester);
  const { page, outside } = app;
  outside.lms.pageSize = 100;
  for (let count = 0; count < 1000; count++) {
    const { assignments = [] } = outside.lms.courses[count % 5]?.lists ?? {};
    // Spreads the events from 30 days ago to 89 days ahead, eight or nine on each day. A count of
    // 125 gives 125 % 120 - 30, which is 25 days ago.
    const due_at = new Date(Date.now() + ((count % 120) - 30) * DAY_MS).toISOString();
    assignments.push({
      ...assignments[0],
      id: 10_000 + count,
      due_at,
      submission: { workflow_state: 'unsubmitted' },
    });
  }
  // A finished sync must show before the forced one starts, which is there to bring in the added
  // assignments. Its status is then asked for until it no longer runs.
  await page.locator('[data-sync-status=synced]').waitFor();
  await page.evaluate(async () => {
    let state = await window.mivexLocal.drelo({ action: 'sync', force: true });
    while (state.syncing) state = await window.mivexLocal.drelo({ action: 'status' });
  });
  await app.goto('/courses?tab=calendar');
  await page.getByRole('button', { name: 'Next month' }).waitFor();
  const times = await page.evaluate(timeMonthChanges);
  printFigure({
    name: 'a change of month with 1,000 events in four months',
    value: median(times),
    limit: 17,
    unit: 'ms',
  });
  printFigure({ name: 'the slowest of 32 such changes', value: Math.max(...times), unit: 'ms' });
}

/** All of them quote one syllabus, which is as long as the model may be sent. */
function timeVerification(): number {
  const events = Array.from({ length: 200 }, (_, index): Candidate => {
    // Midnight UTC is nine in the morning in Seoul, so the first date stays 2 March, and index 30
    // gives 1 April. The quote says 오후 2:00 and the claim 14:00, so the check has to match the two
    // notations.
    const date = seoulDate(Date.parse('2026-03-02') + index * DAY_MS);
    const evidence = `Quiz ${index} is on ${date}, 오후 2:00~3:15, in the usual room.`;
    const claim = {
      key: `quiz-${index}`,
      sourceId: 'syllabus',
      title: 'Quiz',
      date,
      time: '14:00',
      evidence,
    };
    return { ...claim, kind: 'exam', status: 'confirmed', detail: '', supersedesSourceId: null };
  });
  // Each quote is followed by 36 times 31 characters of filler, which is 1,116, so the 200 quotes
  // are spread over more than 223,000 characters.
  const text = events
    .map(({ evidence }) => `${evidence}\n${'Read the chapter before class. '.repeat(36)}`)
    .join('\n');
  const start = performance.now();
  const verified = verifyEvents({ events }, [announcement('syllabus', { text })]);
  const time = performance.now() - start;
  // Guards the figure: a check that rejects candidates early could be fast without doing the work.
  if (verified.filter(({ status }) => status === 'confirmed').length < 200)
    throw new Error('Not all were confirmed.');
  return time;
}

async function countRepeatedCalls(): Promise<number> {
  await using student = await openSync();
  student.machine.chatgptAccount = 'garam';
  for (const { lists } of student.outside.lms.courses) lists.files.length = lists.modules.length = 0;
  // Switched on before the courses are enrolled, so that the model's calls for them are already
  // made when the count is taken.
  await student.sync.setCalendarAI(true);
  await student.enrol(5);
  const asked = student.model.prompts.length;
  // Without a first call, the difference below could be 0 and look like the wanted result.
  if (asked === 0) throw new Error('The model was never asked.');
  await student.pass();
  return student.model.prompts.length - asked;
}

printFigure({
  name: 'checking 200 candidates against their quotes, the first time',
  value: timeVerification(),
  limit: 20,
  unit: 'ms',
});
printFigure({
  name: 'model calls of a pass in which nothing has changed',
  value: await countRepeatedCalls(),
  limit: 0,
  unit: 'calls',
});
await measureCalendar();
