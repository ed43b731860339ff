import { expect, test } from 'vitest';
import type { AssignmentSubmission, DreloEvent } from '#contracts/drelo';
import { announcement, event } from '../../../test/course-records.ts';
import { digest } from '../local/digest.ts';
import { planCalendarSync } from './calendar-plan.ts';
import { changedDeadlines, planReminders } from './notification-plan.ts';

const inSeoul = (time: string) => Date.parse(`2026-${time}+09:00`);
const course = {
  id: 'signals',
  remoteId: 1,
  title: 'Signals',
  term: '',
  selected: true,
  lastSyncedAt: null,
  error: null,
};
const due = (fields: Partial<DreloEvent>) =>
  event('due:essay', { sourceId: 'essay', title: 'Essay', ...fields });
const moved = (fields: Partial<DreloEvent>) =>
  event('post', { supersedesSourceId: 'essay', title: 'Essay', ...fields });

function scheduleWith(one: DreloEvent, status: AssignmentSubmission['status'] = 'unsubmitted') {
  const submission = { status, submittedAt: null, checkedAt: '' };
  const sources = [announcement('essay', { kind: 'assignment', submission }), announcement('post')];
  return {
    events: [one],
    courses: [course],
    sources,
    sourceOf: (id: string) => sources.find((source) => source.id === id),
  };
}

const hours = (start: string, end: string) => ({
  timestamp: inSeoul(`04-07T${start}`),
  endTimestamp: inSeoul(`04-07T${end}`),
});
const link = { id: 'entry', date: '2026-04-01' };

test.each<[DreloEvent, object[]]>([
  [due({}), [{ title: 'Essay · Signals · Time TBD', ...hours('09:00', '09:05') }]],
  [due({ time: '10:00', endTime: '11:15' }), [{ title: 'Essay · Signals', ...hours('10:00', '11:15') }]],
  [due({ time: '23:59' }), [hours('23:59', '23:59:59')]],
  [moved({}), [{ key: digest('due:essay'), previous: [link] }]],
  [moved({ status: 'cancelled' }), [{ date: null, previous: [link] }]],
  [event('never exported', { status: 'cancelled' }), []],
  [due({ status: 'review' }), [hours('09:00', '09:05')]],
  [event('announced alone', { status: 'review' }), []],
  [due({ courseId: 'archived' }), []],
])('calendar entry %#', (one, items) => {
  expect(planCalendarSync(scheduleWith(one), { [digest('due:essay')]: link })).toMatchObject(items);
});

test.each<[DreloEvent, AssignmentSubmission['status'], string[][]]>([
  [
    due({ time: '00:00' }),
    'unsubmitted',
    [
      ['Assignment due in 24 hours', '04-06T00:00'],
      ['Assignment due in 1 hour', '04-06T23:00'],
    ],
  ],
  [moved({}), 'missing', [['Assignment due tomorrow', '04-06T09:00']]],
  [due({ date: '2026-04-05', time: '12:30' }), 'unknown', [['Assignment due in 1 hour', '04-05T11:30']]],
  [moved({}), 'submitted', []],
  [due({ completedAt: '2026-04-01' }), 'unsubmitted', []],
  [due({ status: 'review' }), 'unsubmitted', [['Assignment due tomorrow', '04-06T09:00']]],
  [event('announced alone', { status: 'review' }), 'unsubmitted', []],
  [due({ kind: 'exam' }), 'unsubmitted', []],
])('reminders %#', (one, status, expected) => {
  const reminders = planReminders(scheduleWith(one, status), {
    locale: 'en',
    now: inSeoul('04-05T12:00'),
  });
  expect(reminders.map(({ title, at }) => [title, at])).toEqual(
    expected.map(([title, at = '']) => [title, inSeoul(at)]),
  );
});

test.each<[string, DreloEvent[], string, object[]]>([
  ['moved', [moved({ date: '2026-04-09' })], '04-05', [{ deadline: { date: '2026-04-09' } }]],
  ['moved after it had passed', [moved({ date: '2026-04-09' })], '04-08', [{ title: 'Essay' }]],
  ['moved within the past', [moved({ date: '2026-04-09' })], '04-10', []],
  ['only announced again', [moved({})], '04-05', []],
  ['in doubt', [due({ status: 'review', date: null })], '04-05', []],
  ['cancelled', [moved({ status: 'cancelled' })], '04-05', [{ deadline: null }]],
  ['without a due time now', [], '04-05', [{ title: 'Essay', deadline: null }]],
])('a deadline that is %s', (_, after, today, changes) => {
  const { events, sources } = scheduleWith(due({}));
  expect(changedDeadlines(events, after, sources, inSeoul(`${today}T12:00`))).toMatchObject(changes);
});
