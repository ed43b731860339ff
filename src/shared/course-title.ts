import { normalized } from './plain-words.ts';

/** "2025-1 Operating Systems (001)" without its term and section. */
export const shortCourseTitle = (title: string) =>
  title
    .replace(/^20\d\d-[1-4]\s+/, '')
    .replace(/\(\d{1,3}\)\s*$/, '')
    .trim();

/** Without signs and spaces, but for those between numbers: "Math 1 (2)" isn't "Math 12". */
const comparable = (title: string) =>
  normalized(title.replace(/&+/g, ' and '))
    .replace(/[\s()[\]{}.,:;·\-–_/&'"]+/g, ' ')
    .replace(/(?<!\d) | (?!\d)/g, '');

const ROMAN = 'i ii iii iv v vi vii viii ix x xi xii'.split(' ');

/** "Calculus Ⅱ" as "Calculus 2", since no keyboard has "Ⅱ". What begins a title is no number: "IV Therapy". */
const withDigits = (title: string) =>
  title
    .normalize('NFKC')
    .trim()
    .replace(/(?<!^|[a-z\d])[ivx]+(?![a-z\d])/gi, (word) => {
      const number = ROMAN.indexOf(word.toLowerCase()) + 1;
      return number ? ` ${number} ` : word;
    });

export const isSameTitle = (one: string, other: string) => comparable(one) === comparable(other);

/** "CHEM 103", "PHYSICS 7A", "Chem 210" or "6.006". The 2 of "Seminar 2" is none. */
const CODE = String.raw`(?:[A-Z]{2,}(?:-[A-Z]+)?[ .-]?|[A-Z][a-z]+ (?=\d{3})|\d[A-Z./-]*)\d[\dA-Z./-]*`;
const onlyCode = new RegExp(`^ ?${CODE} ?$`);
const codesBeforeName = new RegExp(String.raw`^ ?(?:(?!20\d\d )${CODE} )+`);
const SEASON = '(?:spring|summer|fall|autumn|winter)';
const termAroundName = new RegExp(
  String.raw`(?<!\S)(?:(?:${SEASON} )?20\d\d(?:[-/]\d+)?(?: ${SEASON}|[년학도 ]*\d?학기)?|\d\d\/\d\d)(?!\S)`,
  'gi',
);

/** Whether a part of a title says no more than its term, code or section: "Fall 2026", "CHEM 142 A Au 26", "001", "1분반". */
const isLabel = (part: string) =>
  /20\d\d|^ ?(sec(?:tion|\.)? ?)?\d+ ?(분반)? ?$/i.test(part) ||
  onlyCode.test(part) ||
  (/\d\S*\d/.test(part) && !/\p{Ll}{3}|\p{Lo}/u.test(part));

/** Where all are labels, the first is the name. */
function sorted(parts: string[]) {
  const names = parts.filter((part) => !isLabel(part));
  if (names.length === 0) return { names: parts.slice(0, 1), labels: parts.slice(1) };
  return { names, labels: parts.filter(isLabel) };
}

/** Nobody types more. */
const LONGEST_NAME = 300;

/** Many sites write labels around a course's name: "CHEM103: General Chemistry I (001)", "Algorithms 2026/27". */
function read(title: string) {
  const cut = (text: string, signs: RegExp | string) => text.split(signs).filter((part) => comparable(part));
  const parts = cut(
    title
      .slice(0, LONGEST_NAME)
      .normalize('NFKC')
      .replace(/\s+/g, ' ')
      .replace(/[ -](0\d+|\d+ ?분반|sec(?:tion|\.)? ?\d+) ?$/i, ':$1'),
    /[()[\]{}:|_]| [-–] |(?<=\d)-(?=\p{L}\p{Ll}|\p{Lo})/u,
  );
  const outer = sorted(parts);
  const inner = sorted(
    outer.names
      .flatMap((part) => cut(part.replace(termAroundName, ':$&:'), ':'))
      .flatMap((part) => cut(part.replace(codesBeforeName, '$&:'), ':')),
  );
  const labels = [...outer.labels, ...inner.labels]
    .flatMap((part) => part.replace(/(?<=[A-Z])[ -](?=\d)/gi, '').match(/20\d\d-\d\b|[A-Z\d]+/gi) ?? [])
    .filter((label) => /\d/.test(label))
    .map((label) => label.replace(/^0+/, '').toLowerCase());
  // "자료구조 (Data Structures)" has one name in two languages.
  const [korean, others] = [true, false].map((isKorean) =>
    inner.names.filter((name) => /\p{Script=Hangul}/u.test(name) === isKorean),
  );
  const isTranslated = korean?.length === 1 && others?.length === 1;
  const names = [inner.names.join(' '), ...(isTranslated ? inner.names : [])].flatMap((name) =>
    [name, withDigits(name)].map(comparable),
  );
  return { names, labels };
}

type Title = ReturnType<typeof read>;

const isWithin = (some: string[], all: string[]) => some.every((label) => all.includes(label));

/** "CHEM 103" is typed for "CHEM 103: General Chemistry", but "CHEM 103 Lab" is more than the site's "CHEM 103". */
const isMeant = (typed: Title, onSite: Title) =>
  typed.names.some((name) => onSite.labels.includes(name))
    ? isWithin(typed.labels, onSite.labels)
    : typed.names.some((name) => onSite.names.includes(name)) &&
      (isWithin(typed.labels, onSite.labels) || isWithin(onSite.labels, typed.labels));

/**
 * The course that a title means, whatever its case and spacing. Either of the two may leave out the term, the code and the
 * section, as long as no other course fits too. The student has typed the title, or else those of the courses.
 */
export function findByTitle<Course extends { title: string }>(
  courses: readonly Course[],
  title: string,
  isTyped = true,
): Course | undefined {
  const same =
    courses.find((course) => isSameTitle(course.title, title)) ??
    courses.find((course) => isSameTitle(withDigits(course.title), withDigits(title)));
  if (same) return same;
  const wanted = read(title);
  const [found, ...others] = courses.filter((course) => {
    const known = read(course.title);
    return isTyped ? isMeant(wanted, known) : isMeant(known, wanted);
  });
  return others.length > 0 ? undefined : found;
}
