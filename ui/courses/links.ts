import { linkOptions } from '@tanstack/react-router';

export type CourseTab = 'overview' | 'files' | 'calendar' | 'announcements';

/** The term of the address travels along, so that the way back leads to the same term. */
const withTerm =
  (search: { course: string; tab?: string }) =>
  ({ term }: { term?: string }) => ({ ...search, term });

export const courseView = (course: string, tab: CourseTab) =>
  tab === 'files'
    ? linkOptions({ to: '/library', search: withTerm({ course }) })
    : linkOptions({ to: '/courses', search: withTerm({ course, tab }) });

export const studyLink = (documentId: string) =>
  linkOptions({ to: '/study/$documentId', params: { documentId } });
