// In the code and the formulas of an answer, brackets mean themselves: `a[1]` cites nothing.
import { splitLiterals } from './markdown-code.ts';

/** None goes on past another opening: a text of openings alone would be searched to its end for each. */
const formulas = [
  /\$\$[\s\S]+?\$\$/,
  /(?<!\\)\\\[(?:(?!(?<!\\)\\\[)[\s\S])+?\\\]/,
  /(?<!\\)\\\((?:(?!(?<!\\)\\\()[^\n])+?\\\)/,
  // The dollar signs of prices, as in "$5 or $10", don't enclose their text this tightly.
  /(?<!\\)\$(?![\s$])[^$\n]*[^\s$\\]\$(?!\d)/,
];
const formula = new RegExp(formulas.map(({ source }) => source).join('|'));

/** What looks like a formula but holds one of these is prose between two dollar signs. */
const reference = /\[\[(?:evidence:|record:|page:|e\d+\]\])|\]\((?:slide|source):/;

/** Replaces each piece of code and each formula. */
export const replaceLiterals = (text: string, replace: (literal: string) => string): string =>
  splitLiterals(text, formula)
    .map(({ kind, content }) => {
      const isProse = kind === 'prose' || (kind === 'formula' && reference.test(content));
      return isProse ? content : replace(content);
    })
    .join('');

/** Changes an answer, but not its code and formulas. */
export function outsideLiterals(text: string, change: (prose: string) => string): string {
  let tag = 'MIVEX_LITERAL_';
  while (text.includes(tag)) tag += '_';
  const hidden: string[] = [];
  const prose = replaceLiterals(text, (literal) => `<${tag}${hidden.push(literal) - 1}>`);
  return change(prose).replace(new RegExp(`<${tag}(\\d+)>`, 'g'), (_, index) => hidden[index] ?? '');
}

/** For a title in a line of an answer, where brackets would read as a source marker or a link. */
export const plainTitle = (title: string): string => title.replace(/[[\]\r\n]/g, ' ');
