// Which pages say most in their picture. It stands in no text: no search finds it, and no passage can tell it.
import type { PageText } from '#contracts/notes';
import type { AssistantSource } from './source.ts';

type Pages = readonly PageText[];
type Source = Pick<AssistantSource, 'pageTexts'>;

const FEW_LETTERS = 100;
const FEW_GAPS = 3;
/** Where a page says more than this, no footer could make up for what it lacks. */
const ENOUGH_LETTERS = 400;
const SAMPLED_PAGES = 8;

export const TYPED_NOTES = 'Student typed notes, page ';

/** Without what the student typed there. */
export const printedText = (text = '') =>
  text.startsWith(TYPED_NOTES) ? '' : (text.split(`\n${TYPED_NOTES}`)[0] ?? '').trim();

/** Where letters stand that the PDF doesn't name, as in many formulas. Inside a word, it is only a ligature. */
const gap = /(?<!\p{L}{2})\ufffd+(?!\p{L}{2})/gu;

/** A Korean syllable counts as the two or three letters that it is made of. */
const lettersIn = (text: string) => text.replace(/[\s\ufffd]+/g, '').normalize('NFD').length;

/** Page numbers are alike. */
const wordsOf = (text: string) => text.replace(/\d+/g, '0').match(/\S+/g) ?? [];

/** Each word with the two before it: fewer may stand in any sentence. */
const phrasesOf = (words: string[]) =>
  words.slice(2).map((word, index) => `${words[index]} ${words[index + 1]} ${word}`);

/** What stands on most pages, as a header or a footer does. */
function repeatedPhrases(pages: Pages): ReadonlySet<string> {
  const step = Math.ceil(pages.length / SAMPLED_PAGES);
  const sample = pages.filter((_, index) => index % step === 0);
  const counts = new Map<string, number>();
  for (const { text } of sample) {
    for (const phrase of new Set(phrasesOf(wordsOf(printedText(text)))))
      counts.set(phrase, (counts.get(phrase) ?? 0) + 1);
  }
  const isRepeated = (count: number) => count > 2 && count > sample.length / 2;
  return new Set([...counts].flatMap(([phrase, count]) => (isRepeated(count) ? phrase : [])));
}

function withoutRepeated(text: string, repeated: ReadonlySet<string>): string {
  const words = wordsOf(text);
  const phrases = phrasesOf(words);
  const isRepeated = (index: number) =>
    phrases.slice(Math.max(0, index - 2), index + 1).some((phrase) => repeated.has(phrase));
  return words.filter((_, index) => !isRepeated(index)).join(' ');
}

function findPictures(pages: Pages): ReadonlySet<number> {
  let repeated: ReadonlySet<string> | undefined;
  const saysLittle = (text: string) => {
    const letters = lettersIn(text);
    if (letters < FEW_LETTERS || letters >= ENOUGH_LETTERS) return letters < FEW_LETTERS;
    repeated ??= repeatedPhrases(pages);
    return lettersIn(withoutRepeated(text, repeated)) < FEW_LETTERS;
  };
  const isPicture = (text: string) => (text.match(gap)?.length ?? 0) >= FEW_GAPS || saysLittle(text);
  return new Set(pages.flatMap(({ page, text }) => (isPicture(printedText(text)) ? page : [])));
}

/** It is asked about each passage of a file. */
const known = new WeakMap<Pages, ReadonlySet<number>>();

/**
 * Whether a page says little beyond what stands on most of them, as a scan does, or a drawing below a title; or it has
 * formulas without letters.
 */
export function isPicture({ pageTexts = [] }: Source, page?: number): boolean {
  const pictures = known.get(pageTexts) ?? findPictures(pageTexts);
  known.set(pageTexts, pictures);
  return pictures.has(page ?? 0) || !pageTexts.some((one) => one.page === page);
}

/** A first page with few words is only a title. */
export const picturePages = (source: Source): number[] =>
  (source.pageTexts ?? []).flatMap(({ page, text }) =>
    isPicture(source, page) && (page > 1 || !text.trim()) ? page : [],
  );

export function nearestPictures(source: Source, pages: readonly number[]): number[] {
  const distance = (page: number) => Math.min(...pages.map((one) => Math.abs(one - page)));
  return picturePages(source).sort((one, other) => distance(one) - distance(other));
}
