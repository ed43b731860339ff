// Ties claims to pages: the model is shown numbered excerpts, and the numbers that it cites become quotations.
import { Failure } from '#contracts/failures';
import type { PageText } from '#contracts/notes';
import type { MarkdownNode } from '#core/markdown-tree';
import type { PageInventoryEntry } from '#core/prompts/notes-evidence';
import { normalized, withPlainSigns, withWholeWords } from '#shared/plain-words';
import { isSectionHeading, type ParsedNotes, slideLinksIn } from './tree.ts';

export const STUDY_NOTES_EVIDENCE_VERSION = 'source-evidence-v5';

const EXCERPTS_IN_ALL = 200;
/** Up to 150 characters, cut between words where there are any. */
const span = /.{1,150}(?:\s|$)|.{150}/gsu;

export function buildStudyNotesInventory(
  pageCount: number,
  pageTexts: PageText[],
  annotatedPages: number[],
): PageInventoryEntry[] {
  const texts = new Map(pageTexts.map(({ page, text }) => [page, text]));
  const limit = Math.min(12, Math.max(2, Math.floor(EXCERPTS_IN_ALL / pageCount)));
  return Array.from({ length: pageCount }, (_, index) => ({
    page: index + 1,
    annotated: annotatedPages.includes(index + 1),
    excerpts: sampleEvenly(spansOf(texts.get(index + 1) ?? ''), limit),
  }));
}

const spansOf = (text: string) =>
  text
    .replaceAll('[Text truncated for this page.]', '')
    .split(/[\r\n]+/)
    .flatMap((line) => line.trim().match(span) ?? [])
    .map((found) => found.trim())
    .filter((found) => /[\p{L}\p{N}]/u.test(found) && !/^[\s\p{Cc}]*\p{Nd}+[\s\p{Cc}]*$/u.test(found));

function sampleEvenly(spans: string[], limit: number): string[] {
  const count = Math.min(limit, spans.length);
  const place = (index: number) => Math.round((index * (spans.length - 1)) / Math.max(1, count - 1));
  return Array.from({ length: count }, (_, index) => spans[place(index)] ?? '');
}

const invalid = () => new Failure('summaryWithoutSources');

/** What the title of a link to that page becomes, or nothing. */
type Evidence = (title: string, page: number) => string;

/** Fails for a link to a page that doesn't exist. Returns the notes with quotations in place of locators. */
export function withEvidence(notes: ParsedNotes, pageCount: number, evidenceOf: Evidence): string {
  const { markdown, tree } = notes;
  let rewritten = '';
  let end = 0;
  let isCited = false;
  for (const block of tree.children ?? []) {
    const links = slideLinksIn(block);
    if (isSectionHeading(block)) isCited = links.length > 0;
    for (const link of links) {
      const page = Number(/^slide:([1-9]\d*)$/.exec(link.url ?? '')?.[1]);
      if (!(page <= pageCount)) throw invalid();
      if (isSectionHeading(block) || !(link.title || isCited)) continue;
      const target = targetOf(link, markdown);
      const evidence = evidenceOf(link.title ?? '', page);
      rewritten += `${markdown.slice(end, target.start)}](slide:${page}${evidence && ` ${asTitle(evidence)}`})`;
      end = target.end;
    }
  }
  return rewritten + markdown.slice(end);
}

/** Where a link's source goes on after its label. */
function targetOf({ position, children }: MarkdownNode, markdown: string) {
  const labelEnd = children?.at(-1)?.position?.end.offset ?? position?.start.offset;
  const start = markdown.indexOf('](', labelEnd);
  const end = position?.end.offset;
  if (labelEnd === undefined || end === undefined || start < 0 || start >= end) throw invalid();
  return { start, end };
}

const visualEvidence = (title: string) => /^visual: *(.{8,180})$/u.exec(title)?.[1]?.trim() ?? '';

/** For new notes: the model cites the excerpts of the inventory by their numbers. */
export const citedEvidence =
  (inventory: PageInventoryEntry[]): Evidence =>
  (title, page) => {
    const numbers = /^text:(\d+(?:, *\d+)*)$/.exec(title)?.[1]?.split(',') ?? [];
    const quoted = numbers.flatMap((number) => inventory[page - 1]?.excerpts[Number(number) - 1] ?? []);
    return quoted.map((excerpt) => `“${excerpt}”`).join(' · ') || visualEvidence(title);
  };

export interface UpdatedSections {
  sections: string[];
  pageCount: number;
  pageTexts: PageText[];
  /** The notes that the sections belong to. */
  notes: string;
}

const lettersOf = (text: string) => withWholeWords(withPlainSigns(normalized(text))).replace(/\s/g, '');

/** For an update, which has no inventory: a quotation stays that the notes had before, or that the page holds. */
export function keptEvidence({ notes, pageTexts }: UpdatedSections): Evidence {
  const texts = new Map(pageTexts.map(({ page, text }) => [page, lettersOf(text)]));
  return (title, page) => {
    if (!title || notes.includes(`](slide:${page} ${asTitle(title)})`)) return title;
    const quoted = Array.from(title.matchAll(/“([^”]+)”/g), ([, words = '']) => lettersOf(words));
    const isOnPage = quoted.length > 0 && quoted.every((words) => texts.get(page)?.includes(words));
    return isOnPage ? title : visualEvidence(title);
  };
}

/** A slide may hold anything: none of it may open a formula, a tag or a table cell where it is quoted. */
const asTitle = (evidence: string) =>
  JSON.stringify(
    evidence
      .replaceAll('\t', ' ')
      .replace(/\p{Cc}/gu, '')
      .replaceAll('&', '&amp;')
      .replace(/[|$`[\]*~<]/g, (character) => `&#${character.charCodeAt(0)};`),
  );
