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

/** Small, but each of its pages lies in a stream that unpacks to 100 MB. */
export function swollenPdf(pages = 3) {
  const place = (type: number, where: number) => Buffer.from([type, where >> 16, where >> 8, where]);
  const kids = Array.from({ length: pages }, (_, index) => 3 + index);
  const parts = ['%PDF-1.7\n'];
  const rows = [place(0, 0)];
  const add = (object: string) => {
    rows.push(place(1, parts.join('').length));
    parts.push(`${rows.length - 1} 0 obj\n${object}\nendobj\n`);
  };
  const stream = (entries: string, data: Buffer) =>
    `<<${entries}/Length ${data.length}>>\nstream\n${data.toString('latin1')}\nendstream`;

  add('<</Type/Catalog/Pages 2 0 R>>');
  add(`<</Type/Pages/Count ${pages}/Kids[${kids.map((kid) => `${kid} 0 R`).join(' ')}]>>`);
  for (const kid of kids) rows.push(place(2, kid + pages));
  for (const kid of kids) {
    const packed = Buffer.alloc(1e8, ' ');
    packed.write(`${kid} 0 <</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]>>`);
    add(stream(`/Type/ObjStm/N 1/First ${`${kid} 0 `.length}/Filter/FlateDecode`, deflateSync(packed)));
  }
  const start = parts.join('').length;
  add(stream(`/Type/XRef/W[1 3 0]/Size ${rows.length + 1}/Root 1 0 R`, Buffer.concat(rows)));
  return Buffer.from(`${parts.join('')}startxref\n${start}\n%%EOF\n`, 'latin1');
}
