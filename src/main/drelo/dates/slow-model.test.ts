import { setImmediate as nextTurn } from 'node:timers/promises';
import { assert, expect, test, vi } from 'vitest';
import { openSync, TOKEN } from '../../../../test/open-sync.ts';

type Student = Awaited<ReturnType<typeof openSync>>;

/** With five courses, whose dates the model reads only when `answerNext` lets it. */
async function openWithSlowModel() {
  const student = await openSync();
  const { model, machine, sync } = student;
  const { answer } = model;
  const waiting: (() => void)[] = [];
  model.answer = (prompt) => new Promise((resolve) => waiting.push(() => resolve(answer(prompt))));
  machine.chatgptAccount = 'garam';
  await sync.setCalendarAI(true);
  const { courses } = await sync.connect(TOKEN);
  await sync.select(courses.map(({ remoteId }) => remoteId));
  await sync.passEnded();
  await vi.waitUntil(() => waiting.length > 0);
  return Object.assign(student, {
    async answerNext() {
      await vi.waitUntil(() => waiting.length > 0);
      waiting.shift()?.();
    },
  });
}

const announced = ({ sync }: Student) => sync.snapshot().events.filter(({ id }) => !id.startsWith('due:'));

test('lectures, deadlines, notices and the next pass wait for no model, and it reads each course once', async () => {
  await using student = await openWithSlowModel();
  const { sync, model, outside } = student;
  const first = sync.snapshot();
  expect(first).toMatchObject({ syncing: false, readsDates: true, calendarError: null });
  expect(first.sources.filter(({ versions }) => versions.length > 0)).toHaveLength(17);
  expect([first.events.length, announced(student).length]).toEqual([16, 0]);

  const last = outside.lms.courses[4];
  assert(last);
  last.lists.announcements.push({ id: 9001, title: 'Room changed', posted_at: new Date().toISOString() });
  sync.checkAnnouncements();
  await sync.passEnded();
  expect(sync.store.sources().map(({ title }) => title)).toContain('Room changed');

  outside.requests.length = 0;
  const wordFile = { sourceId: 'none', versionHash: '', locale: 'en' } as const;
  await expect(sync.convertOffice(wordFile, new AbortController().signal)).rejects.toThrow('Download');
  expect([sync.syncing, outside.requests.length]).toEqual([false, 0]);

  Object.assign(last.lists.assignments[0] ?? {}, { due_at: '2027-03-01T15:00:00Z' });
  sync.start(true);
  await sync.passEnded();
  expect(sync.snapshot().events.map(({ date }) => date)).toContain('2027-03-02');
  await nextTurn();
  expect(model.prompts).toHaveLength(1);

  for (const _ of outside.lms.courses) await student.answerNext();
  await sync.idle();
  expect(model.prompts).toHaveLength(5);
  expect(announced(student).length).toBeGreaterThan(10);
  const state = sync.snapshot();
  expect(state).toMatchObject({ readsDates: false, calendarError: null });
  expect(state.events.map(({ date }) => date)).toContain('2027-03-02');
});

test.each<[string, (student: Student) => unknown]>([
  ['the student withdraws their consent', ({ sync }) => sync.setCalendarAI(false)],
  ['the student disconnects', ({ sync }) => sync.disconnect()],
  ['the program ends', ({ sync }) => sync.stop()],
  [
    'another ChatGPT account is active',
    ({ sync, machine }) => {
      machine.chatgptAccount = 'mina';
      sync.accountChanged();
    },
  ],
])('the model stops reading when %s', async (_, end) => {
  await using student = await openWithSlowModel();
  await end(student);
  await student.sync.idle();
  expect(student.sync.snapshot()).toMatchObject({ readsDates: false, calendarError: null });
  expect(student.model.prompts).toHaveLength(1);
});
