import { outsideLiterals } from './answer-literals.ts';

const escapedSign = /(?<=\b[a-z]{2,9}:)\\\/\\\/(?=\S)|(?<=\bwww)\\\.(?=\w)|(?<=[\w.+-])\\@(?=[\w-])/gi;

/**
 * Earlier versions stored `https:\/\/lab.example`, `www\.lab.example` and `kim\@lab.example`, so that no link was made
 * of them. Some models write the first of their own accord.
 */
export const withPlainAddresses = (text: string): string =>
  text.search(escapedSign) < 0
    ? text
    : outsideLiterals(text, (prose) => prose.replace(escapedSign, (escaped) => escaped.replaceAll('\\', '')));
