// Mends the defects that a model's notes have again and again, before they are stored. Code stays as it is.
import { blankCode, hasOpenFence, mapOutsideFences, mapOutsideInlineCode } from '#shared/markdown-code';
import { stripSourceBoundaryMarkers } from '#shared/source-boundary';

const partCounter = /\(\s*\d+\s*(?:\/|of)\s*\d+\s*\)\s*(?=\[slide|$)/gi;
const continuedMark = /\((?:continued|cont\.?)\)\s*(?=\[slide|$)/gi;
// After a second backslash it is a line break of TeX, as in \\[4pt]. An empty formula would open a long one.
const inlineMath = /(?<!\\)\\\((?!\s*\\\))((?:(?!(?<!\\)\\\()[^\n])+?)\\\)/g;
const displayMath = /(?<!\\)\\\[(?!\s*\\\])((?:(?!\n[ \t]*[\n#]|(?<!\\)\\\[).)+?)\\\]/gs;

const headingOrFence = /^\s*(?:#{1,6}\s|`{3}|~{3})/;
const isHeadingOrFence = (line: string) => headingOrFence.test(line);
const openingFence = /^(`{3,}|~{3,}) *(?:markdown|md)?$/i;

/** Takes off the fence that some models put around all they were asked for, with what they say before and after it. */
export function withoutFence(text: string): string {
  const lines = text.replace(/\r\n?/g, '\n').split('\n');
  const [start, end] = [lines.findIndex(isHeadingOrFence), lines.findLastIndex(isHeadingOrFence)];
  const fence = openingFence.exec(lines[start]?.trim() ?? '')?.[1];
  const inside = lines.slice(start + 1, end).join('\n');
  const isWrapped = fence !== undefined && start < end && lines[end]?.trim() === fence;
  return isWrapped && /^\s*#/.test(inside) && !hasOpenFence(inside) ? inside : text;
}

export function sanitizeNotesMarkdown(markdown: string): string {
  const repaired = mapOutsideFences(markdown.replace(/\r\n?/g, '\n'), (prose) =>
    mapOutsideInlineCode(cleanHeadingCounters(prose), repairProse),
  );
  return balanceDetailsTags(stripSourceBoundaryMarkers(repaired));
}

function cleanHeadingCounters(prose: string): string {
  return prose.replace(/^### (.*)$/gm, (line, title: string) => {
    const cleaned = title
      .replace(partCounter, '')
      .replace(continuedMark, '')
      .replace(/\s{2,}/g, ' ')
      .trim();
    return cleaned ? `### ${cleaned}` : line;
  });
}

/** With quotation marks of any kind around it, and perhaps inside: Markdown would show such a link as text. */
const slideTitle = /\]\(slide:\s*(\d+)[ \t,]+["“”]([^\n]{0,2000}?)["“”]\s*\)(?![\p{L}\p{N}"”])/gu;
const quotable = (title: string) => title.replace(/\\?"/g, '\\"');

const repairProse = (prose: string) =>
  prose
    .replace(inlineMath, (_, tex: string) => `$${tex.trim()}$`)
    .replace(displayMath, (_, tex: string) => `$$${tex.trim()}$$`)
    .replace(/\(slide:\s+(\d+)\)/g, '(slide:$1)')
    .replace(slideTitle, (_, page: string, title: string) => `](slide:${page} "${quotable(title)}")`)
    .replace(/\[slide (\d+)\](?!\()/gi, '[slide $1](slide:$1)');

/** An explanation that is left open ends before the next one, or the next heading. */
function balanceDetailsTags(markdown: string): string {
  const lines = markdown.split('\n');
  const withoutCode = blankCode(markdown).split('\n');
  const balanced: string[] = [];
  let isOpen = false;
  for (const [index, line] of lines.entries()) {
    const prose = withoutCode[index] ?? '';
    const opens = prose.includes('<details>');
    if (prose.includes('</details>')) isOpen = false;
    else if (opens || /^#{1,6} /.test(prose)) {
      if (isOpen) balanced.push('</details>', '');
      isOpen = opens;
    }
    balanced.push(line);
  }
  return [...balanced, ...(isOpen ? ['', '</details>'] : [])].join('\n');
}
