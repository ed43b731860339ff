import * as z from 'zod/mini';

export const SemesterSchema = z.enum(['spring', 'summer', 'fall', 'winter']);

export const TermSchema = z.object({
  id: z.guid(),
  universityId: z.guid(),
  year: z.int().check(z.gte(2000), z.lte(2100)),
  semester: SemesterSchema,
  /** Null until the school publishes it. */
  startsOn: z.nullish(z.iso.date()),
  endsOn: z.nullish(z.iso.date()),
  lastSyncedAt: z.nullish(z.string()),
});

export const TimetableSchema = z.object({
  id: z.guid(),
  userId: z.guid(),
  termId: z.guid(),
  name: z.string().check(z.minLength(1), z.maxLength(200)),
  isActive: z._default(z.boolean(), true),
});

export type Semester = z.infer<typeof SemesterSchema>;
export type Term = z.infer<typeof TermSchema>;
export type Timetable = z.infer<typeof TimetableSchema>;
