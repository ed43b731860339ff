import type { Locale } from '#messages/text';

const wish = String.raw`(?:English|Korean)(?=\W*(?:$|[\r\n.,;:!?)]|(?:please|and|but|with|using|for|so|now|instead|too|again|thanks?)\b))`;
const writing = String.raw`\b(?:answer|respond|reply|explain|write|say|summari[sz]e|translate)\b[^.!?\r\n]{0,120}?\bin(?:to)?\s+`;
const explicitRequest = new RegExp(
  String.raw`(?:${writing}|\btranslate\b[^.!?\r\n]{0,120}?\bto\s+|^\s*in\s+)${wish}|(?:영어|한국어|한글|우리말)로만?\s*(?:답|대답|설명|작성해|말|번역|요약|정리|바꿔|써|알려|해|부탁)`,
  'gi',
);

const quotation =
  /`[^`]*`|"[^"]*"|“[^“”]*”|‘[^‘’]*’|「[^「」]*」|『[^『』]*』|(?<![\p{L}\p{N}])'[^'\n]*'(?![a-z])/gu;

const wordsIn = (text: string): string[] => text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];
const hasKorean = (text: string) => /[가-힣]/.test(text);

/**
 * The language in which a question is answered. Give it the student's own words, with nothing added. A Korean word
 * makes it Korean, unless it is quoted or a title in an English sentence. What is no more than a title, as in the
 * reply to "Which lecture?", keeps the language of the question before.
 */
export function responseLocale(
  question: string,
  fallback: Locale,
  { titles = [], before }: { titles?: readonly string[]; before?: Locale } = {},
): Locale {
  const own = question.normalize().replace(quotation, ' ');
  const request = own.match(explicitRequest)?.at(-1);
  if (request) return /English|영어/i.test(request) ? 'en' : 'ko';

  const names = titles.map((title) => title.normalize().toLowerCase().trim()).filter(Boolean);
  const sentence = names.reduce((rest, name) => rest.replaceAll(name, ' '), own.toLowerCase());
  if (hasKorean(sentence)) return 'ko';
  const words = wordsIn(own);
  const isName = names.some(
    (name) =>
      words.every((word) => name.includes(word)) && words.every((word) => wordsIn(name).includes(word)),
  );
  if (/[a-z]/.test(sentence) && !isName) return 'en';
  return before ?? (hasKorean(own) ? 'ko' : fallback);
}

/** That of the last question, after those before it. */
export function languageOf(
  questions: readonly { question: string }[],
  fallback: Locale,
  titles: readonly string[],
): Locale {
  const last = questions.reduce<Locale | undefined>(
    (before, { question }) => responseLocale(question, fallback, { titles, before }),
    undefined,
  );
  return last ?? fallback;
}
