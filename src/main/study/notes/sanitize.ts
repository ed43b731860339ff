// Mends the defects that a model's notes have again and again, before they are stored. Code stays as it is.
import { blankCode, hasOpenFence, mapOutsideFences, mapOutsideInlineCode } from '#shared/markdown-code';
import { stripSourceBoundaryMarkers } from '#shared/source-boundary';

const partCounter = /\(\s*\d+\s*(?:\/|of)\s*\d+\s*\)\s*(?=\[slide|$)/gi;
const continuedMark = /\((?:continued|cont\.?)\)\s*(?=\[slide|$)/gi;
// After a second backslash it is a line break of TeX, as in \\[4pt]. An empty formula would open a long one.
const inlineMath = /(?<!\\)\\\((?!\s*\\\))((?:(?!(?<!\\)\\\()[^\n])+?)\\\)/g;
const displayMath = /(?<!\\)\\\[(?!\s*\\\])((?:(?!\n[ \t]*[\n#]|(?<!\\)\\\[).)+?)\\\]/gs;

const wholeFence = /^\s*(`{3,}|~{3,})[ \t]*(?:markdown|md)?[ \t]*\n([ \t]*#[\s\S]*)\n[ \t]*\1\s*$/;

/** Takes off the fence that some models put around their whole answer. */
export function withoutFence(text: string): string {
  const inside = wholeFence.exec(text.replace(/\r\n?/g, '\n'))?.[2];
  return inside === undefined || hasOpenFence(inside) ? text : inside;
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
