// Whether a text speaks of an assignment that the site lists.
import type { DreloSource } from '#contracts/drelo';
import { normalized } from '#shared/plain-words';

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
      String.raw`${before}\s*(?:#|no\.?)?\s*0*(\d+)(?![\d:/]|\.\d|\s*[월일시분])`,
      'gu',
    );
    return [{ pattern, word: before, number: part }];
  });
  const words = parts.filter((part) => !isNumber(part));
  const telling = words.filter(isTelling);
  return { parts, words: telling.length > 0 ? telling : words, numbered };
}

const names = new WeakMap<object, Name>();

function nameOfAssignment(assignment: DreloSource): Name {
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
  assignment: DreloSource,
  title: string,
  notice: string,
  assignments: readonly DreloSource[],
): boolean {
  const text = normalized(notice);
  const name = nameOfAssignment(assignment);
  const own = sharedWords(text, name);
  const isCloser = (other: DreloSource) => {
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
