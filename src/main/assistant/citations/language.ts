import type { Locale } from '#messages/text';

/** Who names one of them may wish for an answer in it. */
const languageName = /english|korean|영어|영문|한국어|한글|우리말/i;

const quotation =
  /`[^`]*`|"[^"]*"|“[^“”]*”|‘[^‘’]*’|「[^「」]*」|『[^『』]*』|(?<![\p{L}\p{N}])'[^'\n]*'(?![a-z])/gu;

const wordsIn = (text: string): string[] => text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];

/**
 * The language of a question that is written in one. Quotations and the titles of what is saved don't count. Undefined
 * where it takes a reader to tell: a sentence with words of both, such as "hash 충돌이 뭐야", a wish for a language, and
 * what is no more than a title, as in the reply to "Which lecture?".
 */
export function plainLanguage(question: string, titles: readonly string[] = []): Locale | undefined {
  const own = question.normalize().replace(quotation, ' ');
  const names = titles.map((title) => title.normalize().toLowerCase().trim()).filter(Boolean);
  const words = wordsIn(own);
  const isName = names.some(
    (name) =>
      words.every((word) => name.includes(word)) && words.every((word) => wordsIn(name).includes(word)),
  );
  if (isName || languageName.test(own)) return undefined;
  const sentence = names.reduce((rest, name) => rest.replaceAll(name, ' '), own.toLowerCase());
  // A letter alone is mostly a sign: "x는 뭐야?"
  const [isKorean, isEnglish] = [/[가-힣]/.test(sentence), /[a-z]{2}/.test(sentence)];
  if (isKorean === isEnglish) return undefined;
  return isKorean ? 'ko' : 'en';
}
