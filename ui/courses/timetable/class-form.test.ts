import { expect, test } from 'vitest';
import type { Meeting } from '#core/schemas/meetings';
import { changeRow, meetingsOf, type Row, rowsOf } from './class-form.ts';
import { meetingText } from './layout.ts';

const swimming = {
  id: 'swimming',
  title: 'Swimming',
  color: null,
  catalogCourseId: null,
  catalogSectionId: null,
  inTimetable: true,
  meetings: [{ dayOfWeek: 0, startsAt: '09:00', endsAt: '10:15' }],
};

const textOf = (rows: Row[]) => meetingsOf(rows).map(meetingText).join(', ');

const changeFirst = (rows: Row[], change: Partial<Meeting>) =>
  rows[0] ? changeRow(rows, rows[0], change) : rows;

/** In each row: what the student changes in the hours of Monday, 09:00–10:15, field by field; then the course's week. */
test.each<[string, Partial<Meeting>[], string]>([
  ['another day', [{ dayOfWeek: 1 }], 'Tue 09:00–10:15, Mon 09:00–10:15'],
  ['later that day', [{ startsAt: '14:00' }, { endsAt: '15:15' }], 'Mon 14:00–15:15, Mon 09:00–10:15'],
  ['the time, then the day', [{ startsAt: '09:30' }, { dayOfWeek: 1 }], 'Tue 09:30–10:15, Mon 09:00–10:15'],
  ['a correction', [{ startsAt: '09:30' }, { endsAt: '10:45' }], 'Mon 09:30–10:45'],
  ['a slip on the way to it', [{ startsAt: '1930' }, { startsAt: '09:30' }], 'Mon 09:30–10:15'],
  [
    'a wrong day, and back, then a correction',
    [{ dayOfWeek: 1 }, { dayOfWeek: 0 }, { startsAt: '09:30' }],
    'Mon 09:30–10:15',
  ],
])('a class that is typed again with %s', (_, changes, week) => {
  expect(textOf(changes.reduce(changeFirst, rowsOf({ name: 'Swimming' }, swimming)))).toBe(week);
});

test('a name that goes on after that of another class takes only the hours that were typed', () => {
  const changed = changeFirst(rowsOf({ name: 'Swimming' }, swimming), { dayOfWeek: 1 });
  const form = { name: 'Swimming theory', changed, changedFor: swimming.id };
  expect(textOf(rowsOf(form))).toBe('Tue 09:00–10:15');
});
