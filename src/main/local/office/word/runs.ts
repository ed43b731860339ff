/** Where a run begins: a piece of text in one look. */
export const atRuns = /(?=<w:r[ >])/;

const texts = /<w:t\b[^<>]*>([^<]*)/g;

export const wordsOf = (xml: string) => [...xml.matchAll(texts)].map(([, words = '']) => words).join('');

/** The run up to its text: its own tag, and how its letters look. */
export function lookOf(run: string): string {
  const tag = run.slice(0, run.indexOf('>') + 1);
  if (!run.startsWith('<w:rPr>', tag.length)) return tag;
  return run.slice(0, run.indexOf('</w:rPr>') + '</w:rPr>'.length);
}

/** What comes last holds. */
export function withLook(run: string, look: string): string {
  const before = lookOf(run);
  const rest = run.slice(before.length);
  return before.endsWith('</w:rPr>')
    ? `${before.slice(0, -'</w:rPr>'.length)}${look}</w:rPr>${rest}`
    : `${before}<w:rPr>${look}</w:rPr>${rest}`;
}
