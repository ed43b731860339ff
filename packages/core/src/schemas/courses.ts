import * as z from 'zod/mini';
import { MeetingSchema } from './meetings.ts';

const maybeText = z.nullish(z.string());
const maybeId = z.nullish(z.guid());
const meetings = z._default(z.array(MeetingSchema), () => []);
const professor = { professorEn: maybeText, professorKo: maybeText };
const description = {
  titleEn: maybeText,
  titleKo: maybeText,
  departmentEn: maybeText,
  departmentKo: maybeText,
  ...professor,
};

export const HexColorSchema = z.string().check(z.regex(/^#[0-9a-f]{6}$/i, 'expected #RRGGBB hex color'));

/** A course of the university's catalogue in one term. */
export const CatalogCourseSchema = z.object({
  id: z.guid(),
  termId: z.guid(),
  courseCode: z.string(),
  ...description,
  credits: z.nullish(z.number()),
});

export const CourseSectionSchema = z.object({
  id: z.guid(),
  catalogCourseId: z.guid(),
  sectionNo: z.string(),
  capacity: z.nullish(z.int()),
  ...professor,
  meetings,
});

/** A course that the student takes. */
export const CourseSchema = z.object({
  id: z.guid(),
  userId: z.guid(),
  termId: z.guid(),
  timetableId: maybeId,
  catalogCourseId: maybeId,
  catalogSectionId: maybeId,
  title: z.string().check(z.minLength(1), z.maxLength(300)),
  color: z.nullish(HexColorSchema),
  inTimetable: z._default(z.boolean(), true),
  meetings,
});

export const ScrapedSectionSchema = z.object({
  sectionNo: z._default(z.string(), ''),
  capacity: z.nullish(z.int().check(z.nonnegative())),
  ...professor,
  meetings,
  /** The record as it was received, for tracing a change of the catalogue's format. */
  raw: z.optional(z.unknown()),
});

/** What a catalogue's parser has read, before anything is stored. */
export const ScrapedCourseSchema = z
  .object({
    courseCode: z.string().check(z.minLength(1)),
    ...description,
    credits: z.nullish(z.number().check(z.nonnegative())),
    sections: z._default(z.array(ScrapedSectionSchema), () => []),
  })
  .check(
    z.refine(
      ({ titleEn, titleKo }) => titleEn || titleKo,
      'a scraped course must have an English or Korean title',
    ),
  );

type CatalogCourse = z.infer<typeof CatalogCourseSchema>;
export type Course = z.infer<typeof CourseSchema>;
export type ScrapedCourse = z.infer<typeof ScrapedCourseSchema>;

export function courseTitle(course: Pick<CatalogCourse, 'titleEn' | 'titleKo'>, locale: 'en' | 'ko' = 'ko') {
  const [en = '', ko = ''] = [course.titleEn?.trim(), course.titleKo?.trim()];
  return locale === 'ko' ? ko || en : en || ko;
}
