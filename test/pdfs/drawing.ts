import { type PDFDocument, PDFName, type PDFPage, type PDFRef, PDFString } from '@cantoo/pdf-lib';

export type Pdf = Uint8Array<ArrayBuffer>;

export async function savePdf(document: PDFDocument, useObjectStreams = false) {
  return (await document.save({ useObjectStreams, addDefaultPage: false, objectsPerTick: Infinity })) as Pdf;
}

export const utf16 = (text: string) =>
  Array.from({ length: text.length }, (_, at) => text.charCodeAt(at).toString(16).padStart(4, '0')).join('');

/** Adds content in PDF's own language to a page, with the font or picture that it calls `/name`. */
export function draw(page: PDFPage, content: string, kind: 'Font' | 'XObject', name: string, ref: PDFRef) {
  const { context } = page.doc;
  page.node.normalizedEntries()[kind].set(PDFName.of(name), ref);
  page.node.addContentStream(context.register(context.stream(content)));
}

/** A Korean font that is only named, as in many older lectures: the reader must bring its own. */
export function koreanFont(document: PDFDocument, ascent?: number) {
  return namedFont(document, 'HYSMyeongJo-Medium', 'Korea1', 'UniKS-UTF16-H', ascent);
}

export function namedFont(
  { context }: PDFDocument,
  name: string,
  ordering: string,
  encoding: string,
  ascent = 880,
) {
  const descriptor = context.obj({
    Type: 'FontDescriptor',
    FontName: name,
    Flags: 4,
    FontBBox: [0, -200, 1000, ascent],
    ItalicAngle: 0,
    Ascent: ascent,
    Descent: -120,
    CapHeight: 700,
    StemV: 80,
  });
  const glyphs = context.obj({
    Type: 'Font',
    Subtype: 'CIDFontType0',
    BaseFont: name,
    DW: 1000,
    W: [1, 95, 500],
    CIDSystemInfo: { Registry: PDFString.of('Adobe'), Ordering: PDFString.of(ordering), Supplement: 1 },
    FontDescriptor: context.register(descriptor),
  });
  return context.register(
    context.obj({
      Type: 'Font',
      Subtype: 'Type0',
      BaseFont: name,
      Encoding: encoding,
      DescendantFonts: [context.register(glyphs)],
    }),
  );
}

export function drawKorean(
  page: PDFPage,
  font: PDFRef,
  text: string,
  x: number,
  y: number,
  size: number,
  { letterGap = 0, paragraph }: { letterGap?: number; paragraph?: number } = {},
) {
  const mark = paragraph === undefined ? 'BMC' : `<</MCID ${paragraph}>> BDC`;
  const place = `${letterGap} Tc /Korean ${size} Tf ${x} ${y} Td`;
  draw(page, `/P ${mark} BT ${place} <${utf16(text)}> Tj ET EMC`, 'Font', 'Korean', font);
}

/** A grainy gradient of about `bytes` bytes, left uncompressed so that it is quick to make and its size is known. */
export function picture({ context }: PDFDocument, bytes: number, seed: number) {
  const height = Math.max(1, Math.round(Math.sqrt(bytes / 3 / 1.6)));
  const width = Math.max(1, Math.floor(bytes / 3 / height));
  const pixels = new Uint8Array(width * height * 3);
  for (let at = 0, y = 0, noise = seed; y < height; y++) {
    for (let x = 0; x < width; x++) {
      noise = Math.imul(noise, 1103515245) + 12345;
      const grain = noise >>> 28;
      pixels[at++] = 40 + (x * 160) / width + grain;
      pixels[at++] = 80 + (y * 140) / height + grain;
      pixels[at++] = 100 + ((seed * 37) % 128) + grain;
    }
  }
  const shape = { Width: width, Height: height, ColorSpace: 'DeviceRGB', BitsPerComponent: 8 };
  return context.register(context.stream(pixels, { Type: 'XObject', Subtype: 'Image', ...shape }));
}
