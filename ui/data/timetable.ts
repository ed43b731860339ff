/*
 * Loads, shares and changes timetables. Resources are kept in maps by term, so that whoever asks
 * for the same term gets the same value and the same pending edits. An added course is shown
 * before the service has answered, while a new color or a removal waits for the answer. Adding
 * announces a library change however it ends, the other two only when they succeed.
 */
import type { Services, TimetableCourse } from '#contracts/services';
import type { Meeting } from '#core/schemas/meetings';
import { nextCourseColor } from '#shared/colors';
import { findByTitle } from '#shared/course-title';
import { sortMeetings } from '#shared/meetings';
import { announce } from './events.ts';
import { libraryResource } from './library-resource.ts';
import type { Resource } from './resource.ts';
import { callLocalService } from './services.ts';

const getTimetable = callLocalService('lib/timetable:getTimetable');
const addManualCourse = callLocalService('lib/timetable:addManualCourse');
const updateCourseColor = callLocalService('lib/timetable:updateCourseColor');
const removeCourse = callLocalService('lib/timetable:removeCourse');

type Timetable = Services['lib/timetable:getTimetable']['answer'];

/**
 * Null stands for the current term, which is asked for without an id. The same term asked for by
 * its id has an entry of its own.
 */
const timetables = new Map<string | null, Resource<Timetable>>();

/** The timetable of a term, or of the current one. */
export function timetableOf(termId: string | null = null) {
  const timetable =
    timetables.get(termId) ?? libraryResource(() => getTimetable({ data: termId ? { termId } : {} }));
  timetables.set(termId, timetable);
  return timetable;
}

const classes = new Map<string, Resource<TimetableCourse[]>>();

/** The classes of several terms. */
export function classesOf(termIds: readonly string[]): Resource<TimetableCourse[]> {
  // The order counts: [a, b] and [b, a] have separate entries.
  const key = termIds.join();
  const load = async () => {
    const loaded = await Promise.all(termIds.map((termId) => getTimetable({ data: { termId } })));
    const courses = loaded.flatMap((timetable) => {
      // A refusal for one term fails the whole load, so that no partial list passes for the
      // classes of all terms.
      if (timetable && 'error' in timetable) throw new Error(timetable.error);
      return coursesOf(timetable);
    });
    return [...new Map(courses.map((course) => [course.id, course])).values()]; // a thesis stands in two terms
  };
  const resource = classes.get(key) ?? libraryResource(load);
  classes.set(key, resource);
  return resource;
}

export const loadTimetableCached = ({ termId, force }: { termId?: string | null; force?: boolean } = {}) =>
  timetableOf(termId).load({ force });

/** Shown, but not yet stored. */
export const isPending = ({ id }: TimetableCourse) => id.startsWith('pending-');

/**
 * Empty while nothing is loaded, and for an answer that is an error.
 */
const coursesOf = (timetable?: Timetable) => (timetable && 'courses' in timetable ? timetable.courses : []);

/** The course shows at once, until the stored one takes its place. */
export function addTimetableCourse(termId: string, title: string, meetings: Meeting[]) {
  const timetable = timetableOf(termId);
  // Taken before the edit, because isStored recognizes the new course by an id that is not among
  // these.
  const before = coursesOf(timetable.state().value);
  // A course of the same title lends its color and is hidden while the pending one shows. Without
  // one, the color follows from the number of courses, such as 3 when three are there.
  const known = findByTitle(before, title);
  const pending: TimetableCourse = {
    id: `pending-${crypto.randomUUID()}`,
    title,
    color: known?.color ?? nextCourseColor(before.length),
    catalogCourseId: null,
    catalogSectionId: null,
    inTimetable: true,
    meetings: sortMeetings(meetings),
  };
  // True for a course with this title that has appeared since the edit began.
  const isStored = (course: TimetableCourse) =>
    findByTitle([course], title) && !before.some(({ id }) => id === course.id);
  // The edit is applied again to lists that load while the service is storing. Once such a list
  // has the stored course, it has to be returned unchanged, or the course would show twice.
  return timetable.edit(
    (view) =>
      view && 'courses' in view && !view.courses.some(isStored)
        ? { ...view, courses: [...view.courses.filter((course) => course.id !== known?.id), pending] }
        : view,
    addManualCourse({ data: { termId, title, meetings } }).finally(() => announce('desktop:library-changed')),
  );
}

/** Throws the service's own refusal. The timetables, the terms and the sidebar follow a change. */
async function change(storing: Promise<{ ok: true } | { error: string }>): Promise<void> {
  const answer = await storing;
  if ('error' in answer) throw new Error(answer.error);
  announce('desktop:library-changed');
}

export const recolorCourse = (courseId: string, color: string) =>
  change(updateCourseColor({ data: { courseId, color } }));

export const removeTimetableCourse = (courseId: string) => change(removeCourse({ data: { courseId } }));
