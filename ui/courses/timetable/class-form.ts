import * as z from 'zod/mini';
import type { TimetableCourse } from '#contracts/services';
import { type Meeting, MeetingSchema } from '#core/schemas/meetings';
import { meetingsOverlap, sameHours } from '#shared/meetings';

/** As a meeting, but its times may be half typed. */
const hoursSchema = z.object({ ...MeetingSchema.shape, startsAt: z.string(), endsAt: z.string() });
const rowSchema = z.extend(hoursSchema, {
  key: z.string(),
  /** The hours that the course has, if the row shows or corrects them. */
  own: z.optional(hoursSchema),
});
export type Row = z.infer<typeof rowSchema>;

export const formSchema = z.object({
  name: z.string(),
  changed: z.optional(z.array(rowSchema)),
  /** The class whose hours the changed ones were, if it was there. */
  changedFor: z.optional(z.string()),
});
type Form = z.infer<typeof formSchema>;

const firstHours: Meeting = { dayOfWeek: 0, startsAt: '09:00', endsAt: '10:15' };
export const newRow = (): Row => ({ ...firstHours, key: crypto.randomUUID() });

const isUntouched = ({ own, ...hours }: Row) => own !== undefined && sameHours(hours, own);

/** What is sent takes the place of a class's hours. So the form shows these too, whenever its name was typed. */
export function rowsOf({ changed, changedFor }: Form, known?: TimetableCourse): Row[] {
  const own = (known?.meetings ?? []).map((hours, index) => ({
    ...hours,
    own: hours,
    key: `${known?.id} ${index}`,
  }));
  if (changed && changedFor === known?.id) return changed;
  // The name is another one now. The hours of the class that was named before stay with that class.
  const typed = (changed ?? []).filter((row) => !isUntouched(row)).map((row) => ({ ...row, own: undefined }));
  const isTyped = (hours: Meeting) => typed.some((row) => sameHours(row, hours));
  const rows = [...own.filter((hours) => !isTyped(hours)), ...typed];
  return rows.length > 0 ? rows : [{ ...firstHours, key: 'first' }];
}

/**
 * No course has two classes at once: hours that overlap those of a class correct them. Any others are one more class, and
 * the old hours stay, in a row of their own below, until the student removes them.
 */
export function changeRow(rows: Row[], row: Row, change: Partial<Meeting>): Row[] {
  const changed = { ...row, ...change };
  const oldKey = `${row.key} old`;
  const old = rows.find((other) => other.key === oldKey && isUntouched(other));
  const own = row.own ?? old?.own;
  // Half-way to other hours, nothing is known yet.
  if (!own || !MeetingSchema.safeParse(changed).success)
    return rows.map((one) => (one === row ? changed : one));
  const next = meetingsOverlap(changed, own)
    ? [{ ...changed, own }]
    : [
        { ...changed, own: undefined },
        { ...own, own, key: oldKey },
      ];
  return rows.flatMap((one) => (one === row ? next : one === old ? [] : one));
}

/** Each once, however often it was typed. */
export const meetingsOf = (rows: Row[]): Meeting[] =>
  rows
    .filter((row, place) => rows.findIndex((other) => sameHours(other, row)) === place)
    .map(({ key: _key, own: _own, ...meeting }) => meeting);
