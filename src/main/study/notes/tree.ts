import { type MarkdownNode, nodesOf, parseMarkdown } from '#core/markdown-tree';

/** Parsing long notes takes a while, so one tree serves all their checks. */
export interface ParsedNotes {
  markdown: string;
  tree: MarkdownNode;
}

export const parseNotes = (markdown: string): ParsedNotes => ({ markdown, tree: parseMarkdown(markdown) });

export const isSectionHeading = ({ type, depth }: MarkdownNode) => type === 'heading' && depth === 3;

export const slideLinksIn = (node: MarkdownNode) =>
  [...nodesOf(node)].filter(({ type, url }) => type === 'link' && url?.startsWith('slide:'));
