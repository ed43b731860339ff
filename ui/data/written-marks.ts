import type { PageAnnotations } from '#core/schemas/annotations';

const encoder = new TextEncoder();

/**
 * In JSON, after a comma. Marks never change: a new version is another object. So of a page that the student writes on,
 * only the last stroke is new.
 */
const written = new WeakMap<object, Uint8Array>();

function write(mark: object): Uint8Array {
  const known = written.get(mark);
  if (known) return known;
  const json = encoder.encode(`,${JSON.stringify(mark)}`);
  written.set(mark, json);
  return json;
}

const listOf = (marks: object[]): Uint8Array[] =>
  marks.map((mark, index) => write(mark).subarray(index === 0 ? 1 : 0));

/** As JSON in UTF-8. */
export function writeMarks({ strokes, texts, highlights }: PageAnnotations): Uint8Array {
  const pieces = [
    encoder.encode('{"strokes":['),
    ...listOf(strokes),
    encoder.encode('],"texts":['),
    ...listOf(texts),
    encoder.encode('],"highlights":['),
    ...listOf(highlights),
    encoder.encode(']}'),
  ];
  const json = new Uint8Array(pieces.reduce((length, piece) => length + piece.length, 0));
  let at = 0;
  for (const piece of pieces) {
    json.set(piece, at);
    at += piece.length;
  }
  return json;
}
