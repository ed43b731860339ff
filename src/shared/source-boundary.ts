import { fencedLines } from './markdown-code.ts';

const SOURCE_BOUNDARY_MARKERS = [
  'end of pdf',
  'end of the pdf',
  'end of document',
  'end of the document',
  'end of source',
  'end of the source',
  'end of notes',
  'end of the notes',
  'end of relevant notes',
  'end of any relevant notes',
];

/** Emphasis, punctuation and digits around the words don't matter; any other letter does, and so does code. */
function isClosingRemark(line: string): boolean {
  if (line.includes('`')) return false;
  const words = line.toLowerCase().match(/\p{L}+/gu) ?? [];
  return SOURCE_BOUNDARY_MARKERS.includes(words.join(' '));
}

/** Drops a model's closing remarks such as "End of the PDF", but no line of code and none that says more. */
export function stripSourceBoundaryMarkers(text: string): string {
  if (!/end[^a-z]+of/i.test(text)) return text;
  const lines = text.split('\n');
  const fenced = fencedLines(lines);
  return lines.filter((line, index) => fenced[index] || !isClosingRemark(line)).join('\n');
}
