// Whether a text speaks of an assignment that the site lists.
import type { DreloSource } from '#contracts/drelo';
import { normalized } from '#shared/plain-words';

type Titled = Pick<DreloSource, 'title'>;

interface Name {
  parts: string[];
  words: string[];
  /** Each finds the numbers behind such a word: "problem set 6" isn't "problem set 7". */
  numbered: { pattern: RegExp; word: string; number: string }[];
}

const wordPattern = /\p{L}[\p{L}\p{M}]*|\d+/gu;
const isNumber = (part = '') => /^\d/.test(part);
const isTelling = (word: string) => !/^(?:[a-z]{1,2}|the|and|for)$/.test(word);

/** Not that of a date or a time. */
const number = String.raw`\d+(?![\d:/]|\.\d|\s*[월일시분])`;
/** "5", "5, 6", "5 and 6". */
const numbers = String.raw`${number}(?:\s*(?:[,&~–-]|and|와|과|및)\s*${number})*`;

/** A course may list "Homework 2" and write of "HW2", or the other way round. */
const comparable = (text: string) =>
  normalized(text)
    .replace(/\bhw(?=\s?#?\d)/g, 'homework ')
    .replace(/\bps(?:et)?(?=\s?#?\d)/g, 'problem set ');

function nameOf(title: string): Name {
  const found = comparable(title).match(wordPattern) ?? [];
  const parts = found.map((part) => (isNumber(part) ? String(Number(part)) : part));
  const numbered = parts.flatMap((part, index) => {
    const before = parts[index - 1];
    if (!isNumber(part) || !before || isNumber(before)) return [];
    const pattern = new RegExp(String.raw`${before}\s*(?:#|no\.?)?\s*(${numbers})`, 'gu');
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
    const lists = Array.from(text.matchAll(pattern), ([, list = '']) => list);
    const found = (lists.join(' ').match(/\d+/g) ?? []).map((digits) => String(Number(digits)));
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
  const text = comparable(notice);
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
    Boolean(own || sharedWords(comparable(title), name)) && !isOfAnotherNumber && !assignments.some(isCloser)
  );
}

/** "CS330", with which a teacher may begin every title. */
const courseCode = /\b[a-z]{2,8}[ -]?\d{3,}/gi;

/**
 * The same for a notice that no model has read. If the assignment has a number, the notice must have it too: half of "Week 3
 * response" is in every notice.
 */
export function isCalledByName(assignment: Titled, notice: string, assignments: readonly Titled[]): boolean {
  const text = notice.replace(courseCode, ' ');
  const number = nameOfAssignment(assignment).parts.find((part) => /^\d\d?$/.test(part));
  const hasNumber = !number || new RegExp(`(?<!\\d)0*${number}(?!\\d)`).test(text);
  return hasNumber && isNamed(assignment, '', text, assignments);
}
