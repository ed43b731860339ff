// A model names its evidence in typed references. Only this file turns them into numbers and page links.
import type { AssistantAnswerRecord, AssistantCitation } from '#contracts/assistant';
import { outsideLiterals, replaceLiterals } from '#shared/answer-literals';
import { answerUrls } from '#shared/answer-urls';
import { withBackslashes } from '#shared/formulas';
import { unknownUrls } from '#shared/known-links';
import { CitationValidationError, outsideEvidence } from './error.ts';

/** What the typed references of an answer may name. */
interface CitationBindings {
  /** By handle, such as "e1". */
  evidence?: ReadonlyMap<string, AssistantCitation>;
  /** By the page's number in decimal. */
  page?: ReadonlyMap<string, AssistantCitation>;
  record?: ReadonlyMap<string, AssistantCitation>;
}

/** An evidence reference in its long or short form. Its group is the handle. */
export const citationMarker = /\[\[(?:evidence:)?(e\d+)\]\]/g;

/** Neither the year of a law report, as in "[1932] AC 562", nor the first part of a name, as in "[18]annulene". */
export const numberMarker = /\[(\d{1,3})\](?![(A-Za-z])/g;
const pageLink = /\]\(slide:\d+\)/;
const generatedReference = /(?:\]\(|\]:\s*|<)(?:slide|source):|[\uE200-\uE202]|【\d+】/;
const invalidTarget = /\]\((?!\)|slide:\d+\)|<?https?:\/\/|mivex:\/\/app[/)])/;

function refuse(message: string): never {
  throw new CitationValidationError(message);
}

/** "[[evidence:e1, e2]]" as the two references that it means; of a range, its two ends. */
export const singleReferences = (text: string): string =>
  outsideLiterals(text, (prose) =>
    prose.replace(
      /\[\[(?:(evidence|record|page):)?([^\][\n]+)\]\]/g,
      (whole, kind = 'evidence', ids: string) => {
        const single = ids.split(kind === 'record' ? /[,;]/ : /[,;–-]/).map((id) => id.trim());
        return single.length > 1
          ? single.map((id) => `[[${kind}:${id.replace(`${kind}:`, '')}]]`).join(' ')
          : whole;
      },
    ),
  );

/** The distinct evidence handles that a text cites, in order. */
export function citedHandles(text: string): string[] {
  const references = replaceLiterals(singleReferences(text), () => ' ').matchAll(citationMarker);
  return [...new Set(Array.from(references, ([, handle = '']) => handle))];
}

/**
 * The text as it is stored and shown. With `bindings`, even empty ones, only typed references are accepted;
 * without, the text may carry the numbers and page links of an answer that was checked before.
 * With `supplied` (the question and the evidence), every address of the answer must stand somewhere in it.
 */
export function formatAssistantCitations(
  text: string,
  citations: readonly AssistantCitation[],
  bindings?: CitationBindings,
  supplied?: unknown,
): string {
  let citesAny = false;
  // The renderer makes a page button even of a slide reference that stands alone in backticks.
  const unquoted = singleReferences(withBackslashes(text)).replace(
    /(?<!`)`(\[slides?\s+\d[^\][\n]*\](?:\(slide:\d+\))?)`/gi,
    '$1',
  );
  const shown = outsideLiterals(unquoted, (prose) => {
    if (bindings && (prose.search(numberMarker) >= 0 || generatedReference.test(prose))) {
      refuse('Use typed evidence, record or page references instead of numbered or generated links.');
    }
    // A short word in parentheses is no target of a link, as in "[Cu(NH3)4](OH)2".
    const plain = prose.replace(/\]\((?=[\p{L}\p{N}]{1,12}\))/gu, ']&#40;');
    const references = numberReferences(plain, citations, bindings ?? {});
    const numbered = numberSourceLinks(references, citations);
    checkDisplayMarkup(numbered, citations.length);
    citesAny = numbered.search(numberMarker) >= 0 || pageLink.test(numbered);
    return withoutUncheckedPages(numbered);
  }).trim();

  if (supplied !== undefined) {
    const unknown = unknownUrls(answerUrls(shown), supplied);
    if (unknown.length) {
      refuse(
        `The answer contains a link that stands in neither the evidence nor the question: ${unknown.join(' ').slice(0, 300)}`,
      );
    }
  }
  if (citesAny || !citations.length) return shown;
  // On the line of a closing fence, the markers would keep it from closing.
  const gap = /(?:```|~~~|\$\$)$/.test(shown) ? '\n\n' : ' ';
  return `${shown}${gap}${citations.map((_, index) => `[${index + 1}]`).join(' ')}`.trim();
}

function markerOf(citation: AssistantCitation | undefined, citations: readonly AssistantCitation[]): string {
  const index = citations.findIndex(
    ({ sourceId, page, excerpt }) =>
      sourceId === citation?.sourceId && page === citation.page && excerpt === citation.excerpt,
  );
  if (index < 0) throw outsideEvidence();
  return `[${index + 1}]`;
}

const isNamed = ({ sourceId }: AssistantCitation, id: string) =>
  sourceId === id || sourceId === `announcement:${id}`;

function numberReferences(
  prose: string,
  citations: readonly AssistantCitation[],
  bindings: CitationBindings,
): string {
  const records = citations.filter(({ sourceId, page }) => !page && !sourceId.startsWith('document:'));
  const numbered = prose
    .replace(/\[\[(e[1-9]\d*)\]\]/g, '[[evidence:$1]]')
    .replace(/\[\[(evidence|record|page):([^\][\n]+)\]\]/g, (_, kind: keyof CitationBindings, id: string) => {
      const bound = bindings[kind]?.get(id);
      const citation = kind === 'record' ? (bound ?? records.find((record) => isNamed(record, id))) : bound;
      const number = markerOf(citation, citations);
      if (kind !== 'page') return number;
      if (String(citation?.page) !== id) refuse('The answer referenced an invalid physical page binding.');
      return `[Page ${id}](slide:${id})`;
    });
  if (/\[\[|\]\]/.test(numbered)) refuse('The answer contains an invalid typed source reference.');
  return numbered;
}

/** The two ways in which a model cites of its own accord: a "source:" link, and private glyphs around ids. */
function numberSourceLinks(prose: string, citations: readonly AssistantCitation[]): string {
  const markerOfId = (id: string) =>
    markerOf(
      citations.find((citation) => isNamed(citation, id.trim())),
      citations,
    );
  return prose
    .replace(/\[[^[\]]*\]\(source:([^()]+)\)/g, (_, id: string) => markerOfId(id))
    .replace(/\uE200cite\uE202([^\uE200\uE201]+)\uE201/g, (_, ids: string) =>
      ids
        .split('\uE202')
        .filter((id) => !/^turn\d\w*$/.test(id))
        .map(markerOfId)
        .join(' '),
    );
}

function checkDisplayMarkup(prose: string, citationCount: number): void {
  // Behind the last parenthesis, no link ends.
  if (invalidTarget.test(prose.slice(0, prose.lastIndexOf(')') + 1)))
    refuse('The answer contains an invalid source link target.');
  for (const [, number] of prose.matchAll(numberMarker)) {
    if (Number(number) < 1 || Number(number) > citationCount) {
      refuse('The answer referenced an invalid source number.');
    }
  }
  // Every id has a colon inside, unlike what follows "Voltage source:".
  if (/\bsource:\s*[\w-]+:[\w-]|[\uE200-\uE202]/.test(prose))
    refuse('The answer contains an invalid source marker.');
}

/** The renderer makes page buttons of "[Slide 12]" and of the heading "## Slide 12", and nobody checked those pages. */
const withoutUncheckedPages = (prose: string) =>
  prose.replace(/\[(slides?\s+\d[^\][]*)\](?!\()/gi, '($1)').replace(/^(?=##[ \t]+slide[ \t]+\d)/gim, '#');

/** The start of an answer that is still being written, up to the first thing that may be a reference. */
export const generalAnswerPreview = (text: string): string =>
  (text.split(/[[【\uE200-\uE202]|source:|slide:/, 1)[0] ?? '').trimEnd();

/** Leaves out the citations to which the text no longer refers. A text without any reference keeps them all. */
export function withoutUnusedCitations(answer: AssistantAnswerRecord): AssistantAnswerRecord {
  const { text, citations } = answer;
  const referred = new Set<number>();
  outsideLiterals(text, (prose) => {
    for (const [, number] of prose.matchAll(numberMarker)) referred.add(Number(number));
    return prose;
  });
  const used = citations.flatMap((_, index) => (referred.has(index + 1) ? index + 1 : []));
  if (!used.length) return answer;
  const renumbered = outsideLiterals(text, (prose) =>
    prose.replace(numberMarker, (_, number) => `[${used.indexOf(Number(number)) + 1}]`),
  );
  return { ...answer, text: renumbered, citations: citations.filter((_, index) => referred.has(index + 1)) };
}

/** Each answer keeps its own citations, so its markers move up by the number of those before it. */
export function joinAssistantAnswers(answers: readonly AssistantAnswerRecord[]): AssistantAnswerRecord {
  const citations: AssistantCitation[] = [];
  const texts = answers.map((answer) => {
    const offset = citations.length;
    citations.push(...answer.citations);
    if (!offset || !answer.citations.length) return answer.text;
    return outsideLiterals(answer.text, (prose) =>
      prose.replace(numberMarker, (_, number) => `[${offset + Number(number)}]`),
    );
  });
  const [lastSyncedAt = null] = answers.flatMap((answer) => answer.lastSyncedAt || []).sort();
  return { text: texts.join('\n\n'), citations, lastSyncedAt };
}
