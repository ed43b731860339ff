// In JSON, "\theta" with one backslash is valid: it arrives as a tab and "heta". So do \beta, \frac, \rho and \nu.
import type * as z from 'zod/mini';
import { mapOutsideFences } from './markdown-code.ts';

/** Code and escaped dollars come first, so that no dollar of theirs opens a formula. */
const spans = new RegExp(
  [
    /```[\s\S]*?(?:```|$)|`[^`\n]*`|(?:\\\$[^\\$`]*)+/,
    /\$\$(?<dollars>[\s\S]+?)\$\$|(?<!\\)\\\[(?<brackets>(?:(?!(?<!\\)\\\[)[\s\S])+?)\\\]/,
    /(?<!\\)\\\((?<parentheses>(?:(?!(?<!\\)\\\()[\s\S])+?)\\\)/,
    // Neither "$5 or $10", "$5, so $x$" nor "$HOME and $PATH" holds a formula between its first two dollars.
    /\$(?!\d[^$]*[\s(]\$)(?<inline>(?:\\\$|[^$])+)\$(?!\d|(?<=\s\$)[A-Za-z])/,
  ]
    .map(({ source }) => source)
    .join('|'),
  'g',
);

/** A line break alone proves nothing: two prices on different lines can look like a formula around it. */
const cutCommand = /\n(?:u|eq?|eg|abla|ot(?:in)?|mid|leq|geq|exists)(?![a-z]|\.[a-z])/;

const holdsAny = (characters: string, formula = '') => [...characters].some((one) => formula.includes(one));

export function hasBrokenFormula(text: string): boolean {
  return [...text.matchAll(spans)].some(
    ({ groups: { dollars, brackets, parentheses, inline } = {} }) =>
      holdsAny('\t\b\f\r', dollars ?? brackets ?? parentheses ?? inline) ||
      cutCommand.test(parentheses ?? inline ?? ''),
  );
}

/** What "\\t" leaves of a command, unlike the tab of an indented line. */
const cutTab =
  /\t(?=heta|au|an|ext|imes|op|ilde|ri|frac|binom|herefore|ag(?=[{*])|hin|hick|iny|woheadrightarrow|o(?![a-z]))/g;

/** For a text that is shown as it came. */
export const withBackslashes = (text: string): string =>
  mapOutsideFences(text, (prose) =>
    prose.replace(spans, (span, ...match) => {
      const { dollars, brackets, parentheses, inline } = match.at(-1);
      const isInline = parentheses ?? inline;
      if (!(dollars ?? brackets ?? isInline)) return span; // code
      const mended = span
        .replace(cutTab, '\\t')
        .replace(/[\b\f\r](?=[a-z])/gi, (lost) => JSON.stringify(lost).slice(1, -1));
      return isInline ? mended.replace(new RegExp(cutCommand, 'g'), (lost) => `\\n${lost.slice(1)}`) : mended;
    }),
  );

/** The paths of all texts in a JSON value that hold one. */
function brokenTexts(value: unknown, path: string[] = []): string[][] {
  if (typeof value === 'string') return hasBrokenFormula(value) ? [path] : [];
  if (typeof value !== 'object' || value === null) return [];
  return Object.entries(value).flatMap(([key, member]) => brokenTexts(member, [...path, key]));
}

const message =
  'A formula has lost backslashes. In JSON, write every LaTeX backslash twice, as in "\\\\theta"';

/** As issues, which the model reads before its second attempt. */
export const formulaIssues = (answer: unknown): z.core.$ZodIssue[] =>
  brokenTexts(answer).map((path) => ({ code: 'custom', path, message }));
