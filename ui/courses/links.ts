import { linkOptions } from '@tanstack/react-router';
import type { CourseData } from './course-data.ts';

export type CourseTab = 'overview' | 'files' | 'calendar' | 'announcements';

/** The term of the address travels along, so that the way back leads to the same term. */
const withTerm =
  (search: { course?: string; tab?: string; source?: string }, term?: string) =>
  (address: { term?: string }) => ({ ...search, term: term ?? address.term });

/** Without a course, the view of the whole term. */
export const courseView = (course: string | undefined, tab: CourseTab, term?: string) =>
  tab === 'files'
    ? linkOptions({ to: '/library', search: withTerm({ course }, term) })
    : linkOptions({ to: '/courses', search: withTerm({ course, tab }, term) });

export const studyLink = (documentId: string) =>
  linkOptions({ to: '/study/$documentId', params: { documentId } });

/** A file that is in the library opens there. Anything else shows its saved text among the announcements. */
export function sourceLink({ drelo, documents }: CourseData, sourceId: string, course: string | undefined) {
  const parts = drelo.sources.find(({ id }) => id === sourceId)?.versions.at(-1)?.documentIds;
  const documentId = parts?.find((part) => documents.some(({ id }) => id === part));
  if (documentId) return studyLink(documentId);
  return linkOptions({
    to: '/courses',
    search: withTerm({ course, tab: 'announcements', source: sourceId }),
  });
}

export type SourceLink = ReturnType<typeof sourceLink>;
