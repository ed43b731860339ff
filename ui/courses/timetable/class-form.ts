import * as z from 'zod/mini';
import type { TimetableCourse } from '#contracts/services';
import { type Meeting, MeetingSchema } from '#core/schemas/meetings';
import { meetingsOverlap, sameHours } from '#shared/meetings';

const hoursSchema = z.object({ dayOfWeek: z.number(), startsAt: z.string(), endsAt: z.string() });
const rowSchema = z.extend(hoursSchema, {
  key: z.string(),
  /** The hours that the course has, if the row shows or corrects them. */
  own: z.optional(hoursSchema),
});
export type Row = Meeting & z.infer<typeof rowSchema>;

export const formSchema = z.object({
  name: z.string(),
  changed: z.optional(z.array(rowSchema)),
  /** The class whose hours the changed ones were, if it was there. */
  changedFor: z.optional(z.string()),
});
type Form = z.infer<typeof formSchema>;

const firstHours: Meeting = { dayOfWeek: 0, startsAt: '09:00', endsAt: '10:15' };
export const newRow = (): Row => ({ ...firstHours, key: crypto.randomUUID() });

/** What is sent takes the place of a class's hours. So the form shows these too, whenever its name was typed. */
export function rowsOf({ changed, changedFor }: Form, known?: TimetableCourse): Row[] {
  const own = (known?.meetings ?? []).map((hours, index) => ({
    ...hours,
    own: hours,
    key: `${known?.id} ${index}`,
  }));
  if (!changed) return own.length > 0 ? own : [{ ...firstHours, key: 'first' }];
  if (changedFor === known?.id) return changed;
  const isTyped = (hours: Meeting) => changed.some((row) => sameHours(row, hours));
  return [...own.filter((hours) => !isTyped(hours)), ...changed.map((row) => ({ ...row, own: undefined }))];
}

/**
 * No course has two classes at once: hours that overlap those of a class correct them. Any others are one more class, and
 * the first one stays, in a row of its own, until the student removes it.
 */
export function changeRow(row: Row, change: Partial<Meeting>): Row[] {
  const { own, ...changed } = { ...row, ...change };
  if (!own) return [changed];
  const isCorrection = !MeetingSchema.safeParse(changed).success || meetingsOverlap(changed, own);
  return isCorrection ? [{ ...changed, own }] : [changed, { ...own, own, key: crypto.randomUUID() }];
}

/** Each once, however often it was typed. */
export const meetingsOf = (rows: Row[]): Meeting[] =>
  rows
    .filter((row, place) => rows.findIndex((other) => sameHours(other, row)) === place)
    .map(({ key: _key, own: _own, ...meeting }) => meeting);
