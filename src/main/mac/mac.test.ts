import { expect, onTestFinished, test, vi } from 'vitest';
import { announcement, event } from '../../../test/course-records.ts';
import { openFakeMac } from '../../../test/host/mac.ts';
import { openLocalBackend } from '../../../test/local-backend.ts';
import { DreloStore } from '../drelo/index.ts';
import { AppleCalendar } from './apple-calendar.ts';
import { MacNotifications } from './notifications.ts';

const course = {
  id: 'signals',
  remoteId: 1,
  title: 'Signals',
  term: '',
  selected: true,
  lastSyncedAt: null,
  error: null,
};
const essay = event('essay', { title: '-e "Essay"', date: '2099-04-07' });

function openStudent() {
  const store = new DreloStore(openLocalBackend().database);
  store.saveCourse(course);
  store.saveSources([announcement('essay')]);
  store.replaceEvents(course.id, [essay]);
  vi.spyOn(console, 'error').mockImplementation(() => {});
  return { store, ...openFakeMac() };
}

test('the chosen calendar outlasts refusals, rubbish and a restart, and no entry is doubled', async () => {
  const { store, state, calendars, calendarProgram } = openStudent();
  const program = vi.fn(calendarProgram);
  const start = () => new AppleCalendar({ store, program, changed() {} });
  const calendar = start();
  const connected = { title: 'Home', syncing: false };
  expect(await calendar.select('home')).toEqual(connected);
  expect(await calendar.select('holidays')).toEqual({
    ...connected,
    error: 'missing',
  });
  program.mockResolvedValueOnce({ links: 'rubbish' }).mockRejectedValueOnce(new Error('Timed out'));
  expect(await calendar.sync()).toEqual({ ...connected, error: 'unavailable' });
  expect(await calendar.list()).toEqual({ error: 'unavailable' });
  calendars.access = 2;
  expect(await calendar.sync()).toEqual({ ...connected, error: 'permission', program: '터미널' });

  calendars.access = 3;
  expect(await start().sync()).toEqual(connected);
  expect(await calendar.select(null)).toEqual({ title: null, syncing: false });
  await calendar.select('home');
  expect(state.entries).toMatchObject([{ title: '-e "Essay" · Signals · Time TBD' }]);
  store.replaceEvents(course.id, [{ ...essay, status: 'cancelled' }]);
  await calendar.sync();
  expect(state.entries).toEqual([]);

  const elsewhere = new AppleCalendar({ store, program: undefined, changed() {} });
  expect([elsewhere.status.isAbsent, (await elsewhere.sync()).isAbsent]).toEqual([true, true]);
});

function openNotifications() {
  const { store, state, notifier } = openStudent();
  const isConnected = vi.fn(() => true);
  const notifications = new MacNotifications({
    store,
    notifier,
    locale: () => 'ko',
    isConnected,
    openExternal: vi.fn(),
  });
  const status = () => notifications.request({ action: 'status' });
  const set = (option: 'announcements' | 'reminders', enabled = true) =>
    notifications.request({ action: 'set', option, enabled });
  return { notifications, notifier, store, state, isConnected, status, set };
}

test('only what is published after switching on is told, and reminders end with the connection', async () => {
  const { notifications, state, isConnected, status, set } = openNotifications();
  const publish = (title: string, ago: number) =>
    notifications.announcement(course, announcement(title), new Date(Date.now() - ago).toISOString());
  publish('unwanted', 0);
  await set('announcements');
  publish('old', 60_000);
  publish('new', 0);
  await set('reminders');
  const test = { title: 'Mivex', body: 'Mivex 알림은 이렇게 표시돼요.' };
  expect(state).toMatchObject({
    notices: [test, { title: '새 공지', subtitle: 'Signals', body: 'new' }, test],
    reminders: [{ title: '내일 과제 마감' }],
  });
  isConnected.mockReturnValue(false);
  notifications.refresh();
  await status();
  expect(state.reminders).toEqual([]);
});

test('work that is marked as done just before Mivex closes takes its reminders along', async () => {
  const { notifications, store, state, set } = openNotifications();
  await set('reminders');
  expect(state.reminders).toHaveLength(1);
  store.setEventCompleted(essay.id, true);
  await notifications.stop();
  expect(state.reminders).toEqual([]);
});

test.each([
  ['a minute slow', -60_000, 0],
  ['nine hours ahead while the option was switched on', 0, 9 * 3_600_000],
])('announcements are told although the clock is %s', async (_, offNow, offBefore) => {
  const { notifications, state, status, set } = openNotifications();
  const now = Date.now();
  vi.useFakeTimers({ toFake: ['Date'], now: now + offNow + offBefore });
  onTestFinished(() => void vi.useRealTimers());
  await set('announcements');
  vi.setSystemTime(now + offNow);
  notifications.announcement(course, announcement('new'), new Date(now).toISOString());
  await status();
  expect(state.notices.at(-1)).toMatchObject({ body: 'new' });
});

test('an option stays off when the reminders cannot be planned, or the student refuses', async () => {
  const { notifier, state, status, set } = openNotifications();
  vi.spyOn(notifier, 'schedule').mockRejectedValueOnce(new Error('No room'));
  await expect(set('reminders')).rejects.toThrow('No room');
  expect(await status()).toMatchObject({ reminders: false });
  notifier.permission = async () => 'ask';
  notifier.authorize = async () => 'denied';
  expect(await set('announcements')).toMatchObject({ announcements: false, permission: 'denied' });

  notifier.permission = async () => 'allowed';
  vi.spyOn(notifier, 'post').mockRejectedValueOnce(new Error('No notice'));
  await expect(set('announcements')).rejects.toThrow('No notice');
  state.notices = [];
  expect(await set('announcements', false)).toEqual({ ...(await status()), announcements: false });
  expect(state.notices).toEqual([]);
});
