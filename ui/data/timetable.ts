import type { Services } from '#contracts/services';
import { libraryResource } from './library-resource.ts';
import type { Resource } from './resource.ts';
import { callLocalService } from './services.ts';

export const getTimetable = callLocalService('lib/timetable:getTimetable');
export const addManualCourse = callLocalService('lib/timetable:addManualCourse');
export const updateCourseColor = callLocalService('lib/timetable:updateCourseColor');
export const removeCourse = callLocalService('lib/timetable:removeCourse');

const timetables = new Map<string | null, Resource<Services['lib/timetable:getTimetable']['answer']>>();

/** The timetable of a term, or of the current one. */
export function timetableOf(termId: string | null = null) {
  const timetable =
    timetables.get(termId) ?? libraryResource(() => getTimetable({ data: termId ? { termId } : {} }));
  timetables.set(termId, timetable);
  return timetable;
}

export const loadTimetableCached = ({ termId, force }: { termId?: string | null; force?: boolean } = {}) =>
  timetableOf(termId).load({ force });
