import { outsideLiterals } from './answer-literals.ts';

const address = /\b(?:https?:|www\b)[^\s<>]*/gi;
/** Not those before a bracket, which would end a link. */
const needlessBackslash = /\\(?=[/._~&=#?%@:+-])/g;
const escapedAt = /(?<=[\w.+-])\\@(?=[\w-])/g;

/** Looks for backslashes first: long notes are asked about before they are shown. */
const needsChange = (text: string) =>
  text.search(needlessBackslash) >= 0 &&
  (text.includes('\\@') || (text.match(address) ?? []).some((found) => found.includes('\\')));

/**
 * Some models write `https://lab.example/a\_b`, and earlier versions stored `https:\/\/lab.example`, `www\.lab.example`
 * and `kim\@lab.example`, so that no link was made of them.
 */
export function withPlainAddresses(text: string): string {
  if (!needsChange(text)) return text;
  return outsideLiterals(text, (prose) =>
    prose.replace(address, (found) => found.replace(needlessBackslash, '')).replace(escapedAt, '@'),
  );
}
