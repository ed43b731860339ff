import { normalized } from './plain-words.ts';

const withoutTerm = (title: string) => title.replace(/^20\d\d-[1-4]\s+/, '');

/** "2025-1 Operating Systems (001)" without its term and section. */
export const shortCourseTitle = (title: string) =>
  withoutTerm(title)
    .replace(/\(\d{1,3}\)\s*$/, '')
    .trim();

const comparable = (title: string) =>
  normalized(withoutTerm(title)).replace(/[\s()[\]{}.,:;·\-–_/&'"]+/g, '');

/** Whether `long` is `short` with a section number, such as "(001)" or "1분반". */
const isSectionOf = (long: string, short: string) =>
  short !== '' && long.startsWith(short) && /^\d{1,3}(분?반)?$/.test(long.slice(short.length));

/**
 * The course that a title means, whatever its case and spacing. Either of the two may leave out the section, as long as no
 * other course fits too.
 */
export function findByTitle<Course extends { title: string }>(
  courses: readonly Course[],
  title: string,
): Course | undefined {
  const wanted = comparable(title);
  const named = courses.map((course) => ({ course, name: comparable(course.title) }));
  const same = named.filter(({ name }) => name === wanted);
  const [found, ...others] =
    same.length > 0
      ? same.slice(0, 1)
      : named.filter(({ name }) => isSectionOf(name, wanted) || isSectionOf(wanted, name));
  return others.length > 0 ? undefined : found?.course;
}
