import { degrees, PDFDocument, PDFName, PDFString, StandardFonts } from '@cantoo/pdf-lib';
import { draw, drawKorean, koreanFont, picture, savePdf } from './drawing.ts';

interface Lecture {
  pages?: number;
  /** The size of all pictures together. */
  megabytes?: number;
  /** Packs the small objects into streams, as newer programs do. */
  objectStreams?: boolean;
  /** Makes page 1 a table of contents, with a link to every other page and one to the web. */
  contents?: boolean;
}

/**
 * Slides of 960 by 540 points. Slide n is headed "Slide n: signals and systems" and "제 n강 푸리에 변환",
 * and has twelve lines of text and a picture of its own.
 */
export async function lecturePdf(lecture: Lecture = {}) {
  const { pages = 3, megabytes = pages * 0.01, objectStreams = false, contents = false } = lecture;
  const document = await PDFDocument.create({ updateMetadata: false });
  const latin = await document.embedFont(StandardFonts.Helvetica);
  const korean = koreanFont(document);
  for (let slide = 1; slide <= pages; slide++) {
    const page = document.addPage([960, 540]);
    const lines = Array.from(
      { length: 12 },
      (_, line) => `(${slide}.${line + 1} The transform of a shifted signal gains a phase factor.) Tj T*`,
    );
    const heading = `BT /Latin 30 Tf 40 480 Td (Slide ${slide}: signals and systems) Tj ET`;
    draw(page, heading, 'Font', 'Latin', latin.ref);
    drawKorean(page, korean, `제 ${slide}강 푸리에 변환`, 40, 440, 20);
    draw(page, `BT /Latin 16 Tf 28 TL 40 400 Td ${lines.join(' ')} ET`, 'Font', 'Latin', latin.ref);
    const image = picture(document, (megabytes * 1e6) / pages, slide);
    draw(page, 'q 360 0 0 225 560 60 cm /Picture Do Q', 'XObject', 'Picture', image);
  }
  if (contents) addContents(document);
  return savePdf(document, objectStreams);
}

function addContents(document: PDFDocument) {
  const { context } = document;
  const [first, ...others] = document.getPages();
  const targets = [
    { A: { S: 'URI', URI: PDFString.of('https://example.org/signals') } },
    ...others.map((page) => ({ Dest: [page.ref, 'Fit'] })),
  ];
  const links = targets.map((target, index) => {
    const y = 396 - (index % 12) * 28;
    const link = { Type: 'Annot', Subtype: 'Link', Rect: [40, y, 460, y + 18], Border: [0, 0, 0] };
    return context.register(context.obj({ ...link, ...target }));
  });
  first?.node.set(PDFName.of('Annots'), context.register(context.obj(links)));
}

export interface TextPage {
  /** 24 points high and 40 apart, the first on the baseline 40 from the left and 60 from the top of the crop box. */
  lines?: string[];
  size?: [width: number, height: number];
  rotation?: 0 | 90 | 180 | 270;
  crop?: [x: number, y: number, width: number, height: number];
}

/** Pages (400 by 300 points unless told otherwise) with just the given lines, English or Korean. */
export async function textPdf(...pages: TextPage[]) {
  return savePdf(await textDocument(pages));
}

export async function textDocument(pages: TextPage[]) {
  const document = await PDFDocument.create({ updateMetadata: false });
  const font = await document.embedFont(StandardFonts.Helvetica);
  const korean = koreanFont(document);
  for (const { lines = [], size, rotation = 0, crop } of pages) {
    const page = document.addPage(size ?? [400, 300]);
    page.setRotation(degrees(rotation));
    if (crop) page.setCropBox(...crop);
    const box = page.getCropBox();
    lines.forEach((line, index) => {
      const [x, y] = [box.x + 40, box.y + box.height - 60 - index * 40];
      if (/[가-힣]/.test(line)) drawKorean(page, korean, line, x, y, 24);
      else page.drawText(line, { x, y, size: 24, font });
    });
  }
  return document;
}

export const koreanPdf = () => textPdf({ lines: ['한국어 강의 자료', '푸리에 변환의 성질'] });

export const rotatedPdf = (rotation: TextPage['rotation'] = 90) =>
  textPdf({ lines: ['Turned page'], rotation });

/** Shows 300 by 400 points from (50, 100) on. "Visible" lies inside that, "HIDDEN" outside. */
export async function croppedPdf(rotation: TextPage['rotation'] = 0) {
  const document = await textDocument([
    { lines: ['Visible'], size: [400, 600], crop: [50, 100, 300, 400], rotation },
  ]);
  document.getPage(0).drawText('HIDDEN', { x: 100, y: 560, size: 24 });
  return savePdf(document);
}
