import remarkGfm from 'remark-gfm';
import remarkParse from 'remark-parse';
import { unified } from 'unified';

interface Place {
  line: number;
  offset?: number;
}

export interface MarkdownNode {
  type: string;
  depth?: number;
  url?: string;
  title?: string | null;
  value?: string;
  children?: MarkdownNode[];
  /** Where it stands in the text. */
  position?: { start: Place; end: Place };
}

const parser = unified().use(remarkParse).use(remarkGfm);

export const parseMarkdown = (markdown: string): MarkdownNode => parser.parse(markdown);

/** A node and all that is inside it, in document order. */
export function* nodesOf(root: MarkdownNode): Generator<MarkdownNode> {
  // Not recursive: deeply nested quotes would overflow the call stack.
  const waiting = [root];
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    yield node;
    for (const child of node.children?.toReversed() ?? []) waiting.push(child);
  }
}
