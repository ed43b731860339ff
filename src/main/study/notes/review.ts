// The structure that the panel, the scroll lock and the updates rely on: closed fences, pages in order.
import { isDeepStrictEqual } from 'node:util';
import { Failure } from '#contracts/failures';
import { type MarkdownNode, nodesOf } from '#core/markdown-tree';
import { pagesIn } from '#shared/page-ranges';
import { isSectionHeading, type ParsedNotes, parseNotes, slideLinksIn } from './tree.ts';

/** `original` names one exact stretch of the draft. */
interface ReviewEdit {
  original: string;
  replacement: string;
}

const unsafe = () => new Failure('summaryOutOfOrder');

/**
 * Applies edits that keep the draft's structure; only the pages of its headings may be put right.
 * Without edits it is a check: it fails for an open fence, and for pages that repeat or are out of order.
 */
export function applyStudyNotesReview(draft: ParsedNotes, edits: ReviewEdit[] = [], pageCount?: number) {
  const result = edits.length ? parseNotes(applyEdits(draft.markdown, edits)) : draft;
  const repairsPages = needsCitationRepair(draft, pageCount);
  const [before, after] = [draft, result].map((notes) => structureOf(notes, repairsPages));
  if (!isDeepStrictEqual(before, after)) throw unsafe();

  const wanted =
    pageCount === undefined
      ? [...new Set(citedHeadingPages(draft))].sort((one, other) => one - other)
      : pagesIn({ firstPage: 1, lastPage: pageCount });
  if (repairsPages && !isDeepStrictEqual(citedHeadingPages(result), wanted)) throw unsafe();
  return result;
}

function applyEdits(draft: string, edits: ReviewEdit[]): string {
  const placed = edits
    .map((edit) => ({ ...edit, start: draft.indexOf(edit.original) }))
    .sort((one, other) => one.start - other.start);
  let result = '';
  let end = 0;
  for (const { original, replacement, start } of placed) {
    if (!original || start < end || draft.includes(original, start + 1)) throw unsafe();
    result += draft.slice(end, start) + replacement;
    end = start + original.length;
  }
  return result + draft.slice(end);
}

const pagesOf = (nodes: MarkdownNode[] = []) =>
  nodes.flatMap(({ type, url = '' }) =>
    type === 'link' && /^slide:\d+$/.test(url) ? Number(url.slice(6)) : [],
  );

const citedHeadingPages = ({ tree }: ParsedNotes) =>
  (tree.children ?? []).filter(isSectionHeading).flatMap((heading) => pagesOf(heading.children));

/** Whether the sections go through the lecture: one of the prompt's rules is a heading for each page. */
export function coversLecture({ tree }: ParsedNotes, pageCount: number): boolean {
  const blocks = tree.children ?? [];
  const isSection = (block: MarkdownNode) => block.type === 'heading' && slideLinksIn(block).length > 0;
  const start = blocks.findIndex(isSection);
  const cited = new Set(start < 0 ? [] : pagesOf(blocks.slice(start).flatMap(slideLinksIn)));
  return cited.size > 0 && cited.size >= pageCount / 2;
}

function needsCitationRepair(draft: ParsedNotes, pageCount: number | undefined): boolean {
  const pages = citedHeadingPages(draft);
  return pages.length !== (pageCount ?? pages.length) || pages.some((page, index) => page !== index + 1);
}

function structureOf({ markdown, tree }: ParsedNotes, withoutSectionPages: boolean): unknown[] {
  const lines = markdown.split('\n');
  return [...nodesOf(tree)].flatMap((node): unknown[] => {
    if (node.type === 'code' && isLeftOpen(node, lines)) throw unsafe();
    if (node.type === 'html') return [node.value];
    if (node.type !== 'heading') return [];
    const pages = withoutSectionPages && isSectionHeading(node) ? [] : pagesOf(slideLinksIn(node));
    return [{ level: node.depth, pages }];
  });
}

function isLeftOpen({ position }: MarkdownNode, lines: string[]): boolean {
  const [first = '', ...rest] = lines.slice((position?.start.line ?? 1) - 1, position?.end.line);
  const fence = /^ {0,3}(`{3,}|~{3,})/.exec(first)?.[1];
  const closing = /^\s*(`+|~+)\s*$/.exec(rest.at(-1) ?? '')?.[1];
  return fence !== undefined && !closing?.startsWith(fence);
}
