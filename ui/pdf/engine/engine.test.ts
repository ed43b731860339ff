import { PDFArray, PDFDict, PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { expect, onTestFinished, test, vi } from 'vitest';
import * as pdfs from '../../../test/pdfs/index.ts';
import {
  countPdfPages,
  drawPage,
  fetchPdfInBackground,
  loadPageBitmap,
  loadPageText,
  loadPlainText,
  openPdfDocument,
  type PageBitmap,
  type PdfPart,
  renderPdfThumbnail,
  splitPdf,
  toPdfPoint,
  type ViewportRect,
} from './index.ts';

async function open(bytes: Uint8Array | Promise<Uint8Array>) {
  const doc = await openPdfDocument(await bytes);
  onTestFinished(() => doc.destroy());
  return doc;
}

/** The rectangle around everything dark. */
function inkOf({ width, height, data }: PageBitmap): ViewportRect {
  const ink = { left: width, right: 0, top: height, bottom: 0 };
  for (let pixel = 0; pixel < width * height; pixel++) {
    if ((data[pixel * 4] ?? 255) > 160) continue;
    const [x, y] = [pixel % width, Math.floor(pixel / width)];
    ink.left = Math.min(ink.left, x);
    ink.right = Math.max(ink.right, x + 1);
    ink.top = Math.min(ink.top, y);
    ink.bottom = Math.max(ink.bottom, y + 1);
  }
  return ink;
}

test.each([
  { rotation: 0, size: [300, 400], advance: [1, 0] },
  { rotation: 90, size: [400, 300], advance: [0, 1] },
  { rotation: 180, size: [300, 400], advance: [-1, 0] },
  { rotation: 270, size: [400, 300], advance: [0, -1] },
] as const)('on a cropped page turned by $rotation°, size, boxes and picture agree', async (turned) => {
  const doc = await open(pdfs.croppedPdf(turned.rotation));
  const { text, characters } = await loadPageText(doc, 1);
  expect([doc.pageSizes[0]?.width, doc.pageSizes[0]?.height]).toEqual(turned.size);
  expect(text.trim()).toBe('Visible');
  expect(await loadPlainText(doc, 1)).toBe(text);

  const boxes = characters.flatMap(({ box }) => box ?? []);
  const ink = inkOf(await loadPageBitmap(doc, 1, 1));
  for (const side of ['left', 'top', 'right', 'bottom'] as const) {
    const outermost = side === 'left' || side === 'top' ? Math.min : Math.max;
    expect(Math.abs(outermost(...boxes.map((box) => box[side])) - ink[side])).toBeLessThan(2);
  }

  const { origin = { x: 0, y: 0 }, advance } = characters.find(({ text }) => text === 'V') ?? {};
  expect(toPdfPoint(doc.viewport(1), origin.x, origin.y)).toEqual({ x: 90, y: 440 });
  expect(advance?.x).toBeCloseTo(turned.advance[0]);
  expect(advance?.y).toBeCloseTo(turned.advance[1]);
});

test('Korean in a font that is not embedded is read and drawn', async () => {
  const doc = await open(pdfs.koreanPdf());
  expect(await loadPlainText(doc, 1)).toContain('푸리에 변환');
  const ink = inkOf(await loadPageBitmap(doc, 1, 1));
  expect(ink.right - ink.left).toBeGreaterThan(150);
});

test('letters that a font doesn’t name are told apart from those that it does', async () => {
  const doc = await open(pdfs.namelessFormulaPdf());
  expect(await loadPlainText(doc, 1)).toMatch(/^The slope is\s+\ufffd\ufffd$/);
});

test('words between marks that nobody sees read as they stand, in the text that is searched and copied', async () => {
  const doc = await open(pdfs.markedWordsPdf());
  const text = 'operations and changes\r\nprove their undecid-\r\nability in C++';
  expect(await loadPlainText(doc, 1)).toBe(text);
  expect((await loadPageText(doc, 1)).text).toBe(text);
});

test('an accent that is drawn on its own belongs to its letter', async () => {
  expect(await loadPlainText(await open(pdfs.accentedPdf()), 1)).toBe('Poincaré and Gödel');
});

test('Korean words are told from letters that a stretched line has apart', async () => {
  const lines = [
    { text: '준비 큐에 있는 프로세스', letterGap: 3.5 },
    { text: '하나를 고른다', letterGap: 0 },
    { text: '일월화수목금토', letterGap: 9 },
    { text: '월화수목금', letterGap: 5 },
    { text: '지도교수', letterGap: 5, atOnce: true },
    { text: '학습목표', letterGap: 5, paragraph: 1 },
    { text: '별 달', letterGap: 0 },
  ];
  const text =
    '준비 큐에 있는 프로세스\r\n하나를 고른다\r\n일 월 화 수 목 금 토\r\n월 화 수 목 금\r\n지도교수\r\n학습목표\r\n별 달';
  expect(await loadPlainText(await open(pdfs.stretchedKoreanPdf(lines)), 1)).toBe(text);
});

interface LonePage {
  isTurned?: boolean;
  isSlanted?: boolean;
  ascent?: number;
  lines?: string[];
  text?: string;
}

test.each<[string, LonePage]>([
  ['a table', {}],
  ['a table on a turned page', { isTurned: true }],
  ['a table in an old font, which claims to be ten times as high as it is', { ascent: 9000 }],
  ['a column of numbers', { lines: ['1', '2', '3'], text: '1\r\n2\r\n3' }],
  ['a word that runs downwards', { lines: ['세', '로'], text: '세로' }],
  ['a slanted row of numbers', { isSlanted: true, ascent: 2500, lines: ['1  2'], text: '1\r\n2' }],
])('%s, alone on its page, is read along its lines', async (_, { lines, text, ...page }) => {
  const gap = ' '.repeat(60);
  const rows = (lines ?? [`8${gap}중간고사`, `9${gap}휴강 안내`]).map((text) => ({ text, letterGap: 0 }));
  const doc = await open(pdfs.stretchedKoreanPdf(rows, page));
  expect(await loadPlainText(doc, 1)).toBe(text ?? '8 중간고사\r\n9 휴강 안내');
});

/** The characters that a country's encoding has in these rows, where the usual ones come first. In whole lines. */
function charactersIn(encoding: string, firstRow: number, lastRow: number): string {
  const decoder = new TextDecoder(encoding);
  const characters: string[] = [];
  for (let row = firstRow; row <= lastRow; row++)
    for (let cell = 0xa1; cell < 0xff; cell++) characters.push(decoder.decode(new Uint8Array([row, cell])));
  const known = characters.filter((character) => /^[\p{Script=Han}\p{Script=Hangul}]$/u.test(character));
  return known.slice(0, known.length - (known.length % pdfs.CHARACTER_GRID.columns)).join('');
}

test('all usual characters are drawn, although a PDF names one missing font for several scripts', async () => {
  const texts = [
    { ordering: 'Japan1', encoding: 'UniJIS-UCS2-H', text: charactersIn('euc-jp', 0xb0, 0xf4) },
    { ordering: 'GB1', encoding: 'UniGB-UCS2-H', text: charactersIn('gbk', 0xb0, 0xd7) },
    { ordering: 'CNS1', encoding: 'UniCNS-UCS2-H', text: charactersIn('big5', 0xa4, 0xc6) },
    { ordering: 'Korea1', encoding: 'UniKS-UCS2-H', text: charactersIn('euc-kr', 0xb0, 0xc8) },
  ];
  const { width, data } = await loadPageBitmap(await open(pdfs.namedFontPdf(texts)), 1, 1);
  const { columns, size } = pdfs.CHARACTER_GRID;
  const hasInk = (cell: number) => {
    const corner = Math.floor(cell / columns) * size * width + (cell % columns) * size;
    for (let at = 0; at < size * size; at++) {
      const pixel = corner + Math.floor(at / size) * width + (at % size);
      if ((data[pixel * 4] ?? 255) < 160) return true;
    }
    return false;
  };
  const characters = [...texts.map(({ text }) => text).join('')];
  expect(characters.length).toBeGreaterThan(15_000);
  expect(characters.filter((_, cell) => !hasInk(cell)).join('')).toBe('');
});

test.each([
  ['empty', () => new Uint8Array(), 'This file is empty.'],
  ['cut off', pdfs.unreadablePdf, 'This file is damaged or isn’t a PDF.'],
  ['without pages', pdfs.zeroPagesPdf, 'This PDF has no pages.'],
  ['locked', pdfs.userPasswordPdf, 'This PDF needs a password'],
  ['too large', () => new Uint8Array(100 * 1024 * 1024 + 1), 'This PDF is larger than 100 MB.'],
])('a file that is %s says why it does not open', async (_, make, sentence) => {
  const bytes = await make();
  await expect(openPdfDocument(bytes)).rejects.toThrow(sentence);
  await expect(countPdfPages(bytes)).rejects.toThrow(sentence);
});

test.each([
  [pdfs.ownerPasswordPdf, 'Protected text'],
  [pdfs.damagedTablePdf, 'Damaged table'],
  [pdfs.junkBeforeHeaderPdf, 'Junk first'],
])('an unusual file opens, and its bytes stay usable (%#)', async (make, firstLine) => {
  const bytes = await make();
  expect(await loadPlainText(await open(bytes), 1)).toBe(firstLine);
  expect(await countPdfPages(bytes)).toBe(2);
});

test('a page whose crop box lies beside it is drawn whole, where its text is said to be', async () => {
  const broken = await pdfs.textDocument([{ lines: ['Beside'] }]);
  broken.getPage(0).setCropBox(500, 500, 100, 100);
  const doc = await open(broken.save());
  const { characters } = await loadPageText(doc, 1);
  const ink = inkOf(await loadPageBitmap(doc, 1, 2));
  expect(Math.abs(ink.top / 2 - (characters[0]?.box?.top ?? 0))).toBeLessThan(2);
});

test('a huge page is drawn smaller, in its proportions', async () => {
  const doc = await open(pdfs.textPdf({ size: [14_000, 1400] }, { size: [5000, 5000] }));
  expect(await loadPageBitmap(doc, 1, 2)).toMatchObject({ width: 4096, height: 409 });
  expect(await loadPageBitmap(doc, 2, 1)).toMatchObject({ width: 4000, height: 4000 });
  expect(await loadPageText(doc, 2)).toEqual({ text: '', characters: [] });
});

test('replies come in order, and one failure does not touch the next', async () => {
  const doc = await open(pdfs.lecturePdf());
  const closed = await open(pdfs.koreanPdf());
  const replies: string[] = [];
  const asked = [loadPageText(doc, 1), loadPageText(doc, 99), loadPageText(doc, 2), loadPageText(doc, 3)].map(
    (reply) =>
      reply.then(
        ({ text }) => replies.push(text.slice(0, 7)),
        ({ message }) => replies.push(message),
      ),
  );
  const waiting = loadPageText(closed, 1);
  closed.destroy();
  await expect(waiting).rejects.toThrow('PDF document is closed');
  await Promise.all(asked);
  expect(replies).toEqual(['Slide 1', 'PDF engine could not load this page', 'Slide 2', 'Slide 3']);
});

test('the page in view is drawn first, and a page that left is not drawn', async () => {
  const doc = await open(pdfs.lecturePdf());
  const left = new AbortController();
  const drawn: number[] = [];
  const draws = [{ rank: () => 2 }, { rank: () => 0, signal: left.signal }, { rank: () => 1 }].map(
    async (options, index) => {
      (await drawPage(doc, index + 1, { width: 96, height: 54 }, options)).release();
      drawn.push(index + 1);
    },
  );
  left.abort();
  await Promise.allSettled(draws);
  expect(drawn).toEqual([3, 1]);
});

test('a crash of the worker fails one request, and the other documents never notice', async () => {
  const lecture = await open(pdfs.lecturePdf());
  const poison = await open(pdfs.koreanPdf());
  await Promise.all([loadPageText(lecture, 1), loadPageText(poison, 1)]);
  // A request without its content makes the worker throw where it expects nothing.
  const post = Worker.prototype.postMessage;
  vi.spyOn(Worker.prototype, 'postMessage').mockImplementationOnce(function (this: Worker, message) {
    post.call(this, { ...message, request: null });
  });
  const ended = vi.spyOn(Worker.prototype, 'terminate');
  onTestFinished(() => void vi.restoreAllMocks());

  const [crashed, next] = await Promise.allSettled([loadPageText(poison, 1), loadPlainText(lecture, 2)]);
  expect(crashed.status).toBe('rejected');
  expect(ended).toHaveBeenCalledOnce();
  expect(next).toMatchObject({ value: expect.stringContaining('Slide 2') });
});

test('after a rest a worker has given its memory back, unless it alone has a file, and nothing is missing', async () => {
  const ended = vi.spyOn(Worker.prototype, 'terminate');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers().restoreAllMocks());
  const lecture = await open(pdfs.lecturePdf());
  await loadPlainText(lecture, 1);
  vi.advanceTimersByTime(10_000);
  expect(ended).toHaveBeenCalledOnce();
  expect((await loadPageText(lecture, 2)).text).toContain('Slide 2');
  expect(await loadPlainText(lecture, 3)).toContain('Slide 3');

  const address = URL.createObjectURL(new Blob([await pdfs.lecturePdf()]));
  const fetched = await fetchPdfInBackground(address);
  onTestFinished(() => fetched.destroy());
  URL.revokeObjectURL(address);
  vi.advanceTimersByTime(10_000);
  expect(await loadPlainText(fetched, 1)).toContain('Slide 1');
});

test('a page that never finishes holds up nothing once its document is closed', async () => {
  const lecture = await open(pdfs.lecturePdf());
  const endless = await open(pdfs.koreanPdf());
  await loadPageText(endless, 1);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers().restoreAllMocks());
  const stuck = await new Promise<{ request: Promise<unknown> }>((resolve) => {
    vi.spyOn(Worker.prototype, 'postMessage').mockImplementationOnce(() => resolve({ request }));
    const request = loadPageText(endless, 1);
  });

  const next = loadPlainText(lecture, 1);
  endless.destroy();
  vi.advanceTimersByTime(3000);
  await expect(stuck.request).rejects.toThrow('PDF engine failed');
  expect(await next).toContain('Slide 1');
});

test('a thumbnail that stalls the engine gives way to an import within seconds', async () => {
  const [stalling, lecture] = await Promise.all([pdfs.endlessFormPdf(), pdfs.lecturePdf()]);
  const began = performance.now();
  const [thumbnail, pages] = await Promise.allSettled([
    renderPdfThumbnail(stalling, 120),
    countPdfPages(lecture),
  ]);
  expect([thumbnail, pages]).toMatchObject([{ reason: { code: 'pdfEngineFailed' } }, { value: 3 }]);
  expect(performance.now() - began).toBeLessThan(40_000);
});

test('what is filled into a form is drawn', async () => {
  const form = await PDFDocument.create();
  const field = form.getForm().createTextField('name');
  field.setText('Kim Garam');
  field.addToPage(form.addPage([300, 100]), { x: 20, y: 30, width: 200, height: 30, borderWidth: 0 });
  const ink = inkOf(await loadPageBitmap(await open(form.save()), 1, 1));
  expect(ink.right - ink.left).toBeGreaterThan(50);
});

test('a long lecture splits into parts that hold only their own pages, with the links among them', async () => {
  const whole = await pdfs.lecturePdf({ pages: 25, megabytes: 2.5, contents: true });
  const parts: PdfPart[] = [];
  for await (const part of splitPdf(whole, 10)) parts.push(part);
  expect(parts.map(({ firstPage, lastPage }) => `${firstPage}–${lastPage}`)).toEqual([
    '1–10',
    '11–20',
    '21–25',
  ]);
  for (const { bytes, firstPage, lastPage } of parts) {
    const part = await open(bytes);
    expect(part.pageCount).toBe(lastPage - firstPage + 1);
    expect(await loadPlainText(part, 1)).toContain(`Slide ${firstPage}:`);
    expect(bytes.length).toBeLessThan((whole.length / 25) * part.pageCount * 1.1);
  }

  const first = await PDFDocument.load(parts[0]?.bytes ?? '');
  const pages = first.getPages().map(({ ref }) => String(ref));
  const links = first.getPage(0).node.Annots()?.asArray() ?? [];
  const targets = links.map((link) => {
    const action = first.context.lookup(link, PDFDict).lookup(PDFName.of('A'), PDFDict);
    const target = action.lookupMaybe(PDFName.of('D'), PDFArray)?.get(0);
    return target ? pages.indexOf(String(target)) + 1 : 'web';
  });
  expect(targets).toEqual(['web', 2, 3, 4, 5, 6, 7, 8, 9, 10]);
});

test.each(['page', 'content', 'content in a stream'] as const)(
  'a %s that the table misses is read, and is in its part',
  async (kind) => {
    const whole = await pdfs.misplacedObjectPdf(kind);
    expect(await loadPlainText(await open(whole), 2)).toBe('Two');
    const texts: string[] = [];
    for await (const { bytes } of splitPdf(whole, 1)) texts.push(await loadPlainText(await open(bytes), 1));
    expect(texts).toEqual(['One', 'Two', 'Three']);
  },
);

test('a thumbnail shows the first page at the width asked for', async () => {
  const picture = await createImageBitmap(await renderPdfThumbnail(await pdfs.lecturePdf(), 320));
  expect([picture.width, picture.height]).toEqual([320, 180]);
  await expect(renderPdfThumbnail(pdfs.unreadablePdf(), 320)).rejects.toThrow();
});
