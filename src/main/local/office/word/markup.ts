// How Word writes paragraphs and the runs in them, which are pieces of text in one look.

export const atParagraphs = /(?=<w:p[ />])/;
export const atRuns = /(?=<w:r[ >])/;

const texts = /<w:t\b[^<>]*>([^<]*)/g;

export const wordsOf = (xml: string) => [...xml.matchAll(texts)].map(([, words = '']) => words).join('');

/** Adds to the settings of a paragraph. */
export function withSetting(paragraph: string, setting: string): string {
  const start = paragraph.indexOf('>') + 1;
  const [tag, rest] = [paragraph.slice(0, start), paragraph.slice(start)];
  if (tag.endsWith('/>')) return `${tag.slice(0, -2)}><w:pPr>${setting}</w:pPr></w:p>${rest}`;
  return rest.startsWith('<w:pPr>')
    ? `${tag}<w:pPr>${setting}${rest.slice('<w:pPr>'.length)}`
    : `${tag}<w:pPr>${setting}</w:pPr>${rest}`;
}

/** Adds to how a run's letters look. What comes last holds. */
export function withLook(run: string, look: string): string {
  const start = run.indexOf('>') + 1;
  const end = run.startsWith('<w:rPr>', start) ? run.indexOf('</w:rPr>') : -1;
  return end < 0
    ? `${run.slice(0, start)}<w:rPr>${look}</w:rPr>${run.slice(start)}`
    : run.slice(0, end) + look + run.slice(end);
}
