import { normalized } from './plain-words.ts';

/** "2025-1 Operating Systems (001)" without its term and section. */
export const shortCourseTitle = (title: string) =>
  title
    .replace(/^20\d\d-[1-4]\s+/, '')
    .replace(/\(\d{1,3}\)\s*$/, '')
    .trim();

/** Without signs and spaces, but for those between numbers: "Math 1 (2)" isn't "Math 12". */
const comparable = (title: string) =>
  normalized(title)
    .replace(/[\s()[\]{}.,:;·\-–_/&'"]+/g, ' ')
    .replace(/(?<!\d) | (?!\d)/g, '');

/** Whether a part of a title says no more than its term, code or section: "Fall 2026", "CHEM 142 A Au 26", "001", "1분반". */
const isLabel = (part: string) =>
  /20\d\d|^\s*(section\s*)?\d+\s*(분반)?\s*$/i.test(part) ||
  (/\d\S*\d/.test(part) && !/\p{Ll}{3}|\p{Lo}/u.test(part));

/** Many sites write labels around a course's name: "CHEM103: General Chemistry I (001)". The 2 of "Seminar 2" is none. */
function read(title: string) {
  const parts = title
    .normalize('NFKC')
    .replace(/^\s*(?:(?!20\d\d\s)([A-Z]+ ){0,2}(?=\S*\d\S*\d)[\dA-Z./-]+\s)+/, '$&:') // "CHEM 103 General Chemistry"
    .replace(/[\s-](0\d+|\d+\s*분반|section\s*\d+)\s*$/i, ':$1')
    .split(/[()[\]{}:|_]|\s[-–]\s|(?<=\d)-(?=\p{L}\p{Ll}|\p{Lo})/u)
    .filter((part) => comparable(part));
  const named = parts.filter((part) => !isLabel(part));
  const name = named.length > 0 ? named : parts.slice(0, 1);
  const labels = parts
    .filter((part) => !name.includes(part))
    .flatMap((part) => part.replace(/(?<=[A-Z])[ -](?=\d)/g, '').match(/20\d\d-\d\b|[A-Z]*\d+[A-Z]*/g) ?? [])
    .map((label) => label.replace(/^0+/, '').toLowerCase());
  return { name: comparable(name.join('')), labels };
}

type Title = ReturnType<typeof read>;

/** Whether `short` leaves out labels of `long`, or gives its code alone. */
const isShortFor = (short: Title, long: Title) =>
  (short.name === long.name || long.labels.includes(short.name)) &&
  short.labels.every((label) => long.labels.includes(label));

/**
 * The course that a title means, whatever its case and spacing. Either of the two may leave out the term, the code and the
 * section, as long as no other course fits too.
 */
export function findByTitle<Course extends { title: string }>(
  courses: readonly Course[],
  title: string,
): Course | undefined {
  const same = courses.find((course) => comparable(course.title) === comparable(title));
  if (same) return same;
  const wanted = read(title);
  const [found, ...others] = courses.filter((course) => {
    const known = read(course.title);
    return isShortFor(wanted, known) || isShortFor(known, wanted);
  });
  return others.length > 0 ? undefined : found;
}
