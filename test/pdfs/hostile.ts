// PDFs that other readers show, and that once kept the whole library from opening. Page 1 says "Readable".
import { deflateSync } from 'node:zlib';
import { savePdf } from './drawing.ts';
import { textDocument } from './lectures.ts';

const readable = (useObjectStreams = false) =>
  textDocument([{ lines: ['Readable'] }]).then((document) => savePdf(document, useObjectStreams));

async function rewritten(pdf: Promise<Uint8Array>, from: string | RegExp, to: string) {
  const text = Buffer.from(await pdf).toString('latin1');
  const changed = text.replace(from, to);
  if (changed === text) throw new Error(`The PDF has no ${from}.`);
  return Buffer.from(changed, 'latin1');
}

/** `filter` is what the cross-reference stream says of its rows. */
export const filteredReferencesPdf = (filter: string) =>
  rewritten(readable(true), '/Type /XRef', `/Type /XRef /DecodeParms <<${filter}>>`);

export const trailerPdf = (entry: string) => rewritten(readable(), /(trailer\s*<<)/, `$1\n${entry}\n`);

export async function textMapPdf(textMap: string) {
  const document = await textDocument([{ lines: ['Readable'] }]);
  const { context } = document;
  const FontFile2 = context.register(context.stream('No font'));
  const glyphs = { Subtype: 'CIDFontType2', CIDToGIDMap: 'Identity', FontDescriptor: { FontFile2 } };
  const ToUnicode = context.register(context.flateStream(textMap));
  const font = {
    Type: 'Font',
    Subtype: 'Type0',
    Encoding: 'Identity-H',
    DescendantFonts: [glyphs],
    ToUnicode,
  };
  context.register(context.obj(font));
  return savePdf(document);
}

/** Small, but its cross-references unpack to gigabytes, which takes minutes to read. */
export function endlessPdf() {
  const rows = deflateSync(Buffer.alloc(2 ** 25));
  const parts = [Buffer.from('%PDF-1.7\n')];
  let length = 9;
  let last = 0;
  for (let section = 1; section <= 200; section++) {
    const filter = '/Filter/FlateDecode/DecodeParms<</Predictor 12/Columns 3>>';
    const entries = `/Type/XRef/W[1 1 1]/Index[0 1]/Size 1/Length ${rows.length}${filter}`;
    const head = `${section} 0 obj\n<<${entries}${last ? `/Prev ${last}` : ''}>>\nstream\n`;
    const object = Buffer.concat([Buffer.from(head), rows, Buffer.from('\nendstream\nendobj\n')]);
    last = length;
    length += object.length;
    parts.push(object);
  }
  return Buffer.concat([...parts, Buffer.from(`startxref\n${last}\n%%EOF\n`)]);
}
