// Whether a text speaks of an assignment that the site lists.
import type { DreloSource } from '#contracts/drelo';
import { normalized } from '#shared/plain-words';

type Titled = Pick<DreloSource, 'title'>;

interface Name {
  parts: string[];
  words: string[];
  /** Each finds the number behind such a word: "problem set 6" isn't "problem set 7". */
  numbered: { pattern: RegExp; word: string; number: string }[];
}

const wordPattern = /\p{L}[\p{L}\p{M}]*|\d+/gu;
const isNumber = (part = '') => /^\d/.test(part);
const isTelling = (word: string) => !/^(?:[a-z]{1,2}|the|and|for)$/.test(word);

function nameOf(title: string): Name {
  const found = normalized(title).match(wordPattern) ?? [];
  const parts = found.map((part) => (isNumber(part) ? String(Number(part)) : part));
  const numbered = parts.flatMap((part, index) => {
    const before = parts[index - 1];
    if (!isNumber(part) || !before || isNumber(before)) return [];
    // Not the number of a date or a time.
    const pattern = new RegExp(
      String.raw`${before}\s*(?:#|no\.?)?\s*0*(\d+)(?!\d|:\d|/|\.\d|\s*[월일시분])`,
      'gu',
    );
    return [{ pattern, word: before, number: part }];
  });
  const words = parts.filter((part) => !isNumber(part));
  const telling = words.filter(isTelling);
  return { parts, words: telling.length > 0 ? telling : words, numbered };
}

const names = new WeakMap<object, Name>();

function nameOfAssignment(assignment: Titled): Name {
  const name = names.get(assignment) ?? nameOf(assignment.title);
  names.set(assignment, name);
  return name;
}

/** The words of the name that the text has. Undefined where it has fewer than half of them, or another number. */
function sharedWords(text: string, { words, numbered }: Name): string[] | undefined {
  const shared = words.filter((word) => text.includes(word));
  for (const { pattern, word, number } of numbered) {
    const found = Array.from(text.matchAll(pattern), ([, digits]) => digits);
    if (found.length > 0) return found.includes(number) ? [...new Set([...shared, word, number])] : undefined;
  }
  return shared.length > 0 && shared.length >= words.length / 2 ? shared : undefined;
}

/**
 * Whether the model's title or the notice itself names this assignment, and the notice doesn't name another one
 * more closely.
 */
export function isNamed(
  assignment: Titled,
  title: string,
  notice: string,
  assignments: readonly Titled[],
): boolean {
  const text = normalized(notice);
  const name = nameOfAssignment(assignment);
  const own = sharedWords(text, name);
  const isCloser = (other: Titled) => {
    const itsName = nameOfAssignment(other);
    const hasOwn = (words: string[]) => !own || own.every((word) => words.includes(word));
    if (other === assignment || !hasOwn(itsName.parts)) return false;
    const its = sharedWords(text, itsName) ?? [];
    return its.length > (own?.length ?? 0) && hasOwn(its);
  };
  const isOfAnotherNumber = !own && name.numbered.some(({ pattern }) => text.match(pattern));
  return (
    Boolean(own || sharedWords(normalized(title), name)) && !isOfAnotherNumber && !assignments.some(isCloser)
  );
}

/** "CS330", with which a teacher may begin every title. */
const courseCode = /\b[a-z]{2,8}[ -]?\d{3,}/g;

/** "Problem sets 5 and 6", "HW5/6", "과제 4~6", but not "과제 3, 4월". */
const numberList =
  /(?<!\p{L})((?:problem )?\p{L}+)\s?#?\d+(?:(?:[~–-]|(?:\s*(?:[,&/]|and|와|과|및))+\s*)\d+(?!\d|\s*[월일시분]))+/gu;

function numbersOf(list: string): string[] {
  const [, from, to] = (/(?<!\d)(\d\d?)[~–-](\d\d?)(?!\d)/.exec(list) ?? []).map(Number);
  const between = from && to ? Array.from({ length: to - from }, (_, index) => String(from + index)) : [];
  return [...between, ...(list.match(/\d+/g) ?? [])];
}

/** With each number behind its word, and under both names: a course may list "Homework 6" and write of "HW5/6". */
const spelledOut = (notice: string) =>
  normalized(notice)
    .replace(courseCode, ' ')
    .replace(numberList, (list, word) =>
      numbersOf(list)
        .map((number) => `${word} ${number} `)
        .join(''),
    )
    .replace(/\b(?:hw|homework)s?\s?#?(\d+)/g, 'homework $1 hw $1')
    .replace(/\b(?:ps|pset|problem set)s?\s?#?(\d+)/g, 'problem set $1 pset $1 ps $1');

/**
 * The same for a notice that no model has read, and for any of the wanted assignments. It finds more, since a name too many
 * moves no date here: "HW 5, 6 points" names HW 6 too. If the assignment has a number, the notice must have it: half of
 * "Week 3 response" is in every notice.
 */
export function namesAnyOf(
  wanted: readonly Titled[],
  notice: string,
  assignments: readonly Titled[],
): boolean {
  const text = spelledOut(notice);
  const numbers = text.match(/\d+/g)?.map((digits) => String(Number(digits))) ?? [];
  return wanted.some((assignment) => {
    const number = nameOfAssignment(assignment).parts.find((part) => /^\d\d?$/.test(part));
    return (!number || numbers.includes(number)) && isNamed(assignment, '', text, assignments);
  });
}
