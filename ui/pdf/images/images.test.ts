import '../../tokens.css';
import { describe, expect, test, vi } from 'vitest';
import type { LocalFileRequest } from '#contracts/local-client';
import { pdfRequestSchema } from '#contracts/pdf';
import { EMPTY_PAGE_ANNOTATIONS, type PageAnnotations, type Stroke } from '#core/schemas/annotations';
import { type TextPage, textPdf } from '../../../test/pdfs/index.ts';
import { openPdfDocument } from '../engine/index.ts';
import {
  captureRegionScreenshot,
  normalizeCaptureRegion,
  renderAnnotationAppearances,
  uploadChosenPages,
} from './index.ts';
import { PageImageUploadCache } from './upload-cache.ts';

const open = async (page: TextPage) => openPdfDocument(await textPdf(page));

const marks = (some: Partial<PageAnnotations>) => ({ ...EMPTY_PAGE_ANNOTATIONS, ...some });

const redLine = (size: number, ...points: [number, number][]): Stroke => ({
  id: 'line',
  color: '#ff0000',
  size,
  points: points.map(([x, y]) => ({ x, y, pressure: 0.5 })),
  kind: 'ink',
  createdAt: 0,
});

const near = (numbers: number[]) => numbers.map((number) => expect.closeTo(number, -0.4));

describe('stamps', () => {
  test.each<[string, TextPage, number[]]>([
    ['an upright page', {}, [95, 245, 205, 255]],
    ['a page turned by 90°', { rotation: 90 }, [45, 95, 55, 205]],
    ['a page with an offset crop box', { crop: [20, 30, 300, 200] }, [115, 175, 225, 185]],
  ])('a line is cut out and placed on %s', async (_, page, rect) => {
    const line = marks({ strokes: [redLine(10, [100, 50], [200, 50])] });
    const stamps = await renderAnnotationAppearances((await open(page)).viewport(1), 1, line);
    expect(stamps).toMatchObject([{ id: 'page-1-ink', rect: near(rect) }]);
  });

  test('a quick arch is whole, though its top lies far above the places that the pen reported', async () => {
    const arch = marks({ strokes: [redLine(10, [50, 280], [50, 100], [350, 100], [350, 280])] });
    const [stamp] = await renderAnnotationAppearances((await open({})).viewport(1), 1, arch);
    expect(stamp?.rect[3]).toBeGreaterThan(230);
  });

  test('a tap leaves a dot, and marks without a pixel on the page leave no stamp', async () => {
    const viewport = (await open({})).viewport(1);
    const stampsOf = (some: Partial<PageAnnotations>) =>
      renderAnnotationAppearances(viewport, 1, marks(some));
    const box = { id: 'box', x: 10, y: 100, color: '#000000', fontSize: 12, text: '필기' };

    expect(await stampsOf({ strokes: [redLine(8, [50, 50])] })).toMatchObject([
      { rect: near([46, 246, 54, 254]) },
    ]);
    expect(
      await stampsOf({ strokes: [redLine(4, [-90, 50])], texts: [{ ...box, id: 'blank', text: ' ' }, box] }),
    ).toMatchObject([{ id: 'box', kind: 'text', text: '필기' }]);
  });

  test('letters that were never on screen are stamped in their own font, not in a fallback', async () => {
    const viewport = (await open({})).viewport(1);
    const rare = marks({
      texts: [{ id: 'box', x: 9, y: 99, color: '#000000', fontSize: 24, text: '똠쀍힣' }],
    });
    const first = await renderAnnotationAppearances(viewport, 1, rare);
    await document.fonts.ready;
    expect(first).toEqual(await renderAnnotationAppearances(viewport, 1, rare));
  });

  test('a page stays saveable with any amount of highlighted text', async () => {
    const rects = [{ x: 10, y: 10, width: 50, height: 10 }];
    const long = { id: 'long', text: '가'.repeat(60_000), color: '#fde047', rects, createdAt: 0 };
    const annotations = marks({ highlights: [long, long] });
    const appearances = await renderAnnotationAppearances((await open({})).viewport(1), 1, annotations);
    const request = { action: 'save', id: crypto.randomUUID(), revision: '0'.repeat(64), page: 1 };
    expect(pdfRequestSchema.safeParse({ ...request, annotations, appearances }).success).toBe(true);
  });
});

describe('screenshots', () => {
  test.each<[string, [number, number], { width: number; height: number }]>([
    ['a usual page', [800, 600], { width: 250, height: 200 }],
    ['a poster that the engine draws smaller than asked', [4096, 2048], { width: 100, height: 80 }],
  ])('show the dragged region of %s', async (_, size, pixels) => {
    const dot = marks({ strokes: [redLine(20, [650, 440])] });
    const region = { x: 600, y: 400, width: 100, height: 80 };
    const capture = await captureRegionScreenshot(await open({ size }), 1, dot, region);
    expect(capture).toMatchObject(pixels);

    const paper = new OffscreenCanvas(100, 80).getContext('2d');
    paper?.drawImage(await createImageBitmap(await (await fetch(capture.dataUrl)).blob()), 0, 0, 100, 80);
    const green = (x: number, y: number) => paper?.getImageData(x, y, 1, 1).data[1];
    expect(green(50, 40)).toBeLessThan(30);
    expect(green(30, 40)).toBeGreaterThan(225);
  });

  test.each([
    ['backwards', { x: 90, y: 80 }, { x: 10, y: 20 }, { x: 10, y: 20, width: 80, height: 60 }],
    ['off the page', { x: 90, y: 80 }, { x: 500, y: -40 }, { x: 90, y: 0, width: 110, height: 80 }],
    ['too thin', { x: 90, y: 80 }, { x: 97, y: 20 }, null],
  ])('a drag %s', (_, from, to, region) => {
    expect(normalizeCaptureRegion(from, to, { width: 200, height: 100 })).toEqual(region);
  });
});

describe('page images', () => {
  test('of the chosen pages are stored once each, in order', async () => {
    const files = vi.fn(async ({ path }: LocalFileRequest) => ({ data: { path }, error: null }));
    vi.stubGlobal('mivexLocal', { files });
    const doc = await openPdfDocument(await textPdf({}, {}, {}));
    const lecture = { doc, annotations: new Map(), userId: 'me', documentId: 'waves' };

    const paths = await uploadChosenPages(lecture, [3, 2, 3, 0, 99]);
    expect(paths).toEqual(['me/waves/page-2.jpg', 'me/waves/page-3.jpg']);
    expect(files.mock.calls).toMatchObject(paths.map((path) => [{ bucket: 'slides', path, upsert: true }]));
  });

  test('show the marks of their page', async () => {
    const files = vi.fn(async ({ path }: LocalFileRequest) => ({ data: { path }, error: null }));
    vi.stubGlobal('mivexLocal', { files });
    const annotations = new Map([[1, marks({ strokes: [redLine(20, [100, 100])] })]]);
    await uploadChosenPages({ doc: await open({}), annotations, userId: 'me', documentId: 'marked' }, [1]);

    const paper = new OffscreenCanvas(400, 300).getContext('2d');
    const jpeg = new Blob([new Uint8Array(files.mock.lastCall?.[0].bytes ?? [])]);
    paper?.drawImage(await createImageBitmap(jpeg), 0, 0, 400, 300);
    const green = (x: number, y: number) => paper?.getImageData(x, y, 1, 1).data[1];
    expect(green(100, 100)).toBeLessThan(30);
    expect(green(200, 100)).toBeGreaterThan(225);
  });

  test('of a dense page stay small, and are finished when the student leaves the lecture', async () => {
    const files = vi.fn(async ({ path }: LocalFileRequest) => ({ data: { path }, error: null }));
    vi.stubGlobal('mivexLocal', { files });
    const lines = Array(38).fill('Small print from edge to edge. '.repeat(6));
    const dense: TextPage = { lines, size: [1600, 1600] };
    const doc = await openPdfDocument(await textPdf(dense));
    const uploading = uploadChosenPages(
      { doc, annotations: new Map(), userId: 'me', documentId: 'dense' },
      [1],
    );
    doc.destroy();
    await uploading;
    expect(files.mock.lastCall?.[0].bytes?.length).toSatisfy(
      (size) => size > 150 * 1024 && size <= 240 * 1024,
    );
  });

  test('are stored again only for new marks, a new opening or after a failure, and in order', async () => {
    const cache = new PageImageUploadCache();
    const [opening, nextOpening] = [{}, {}];
    const stored: string[] = [];
    const store = (name: string) => async () => void stored.push(name);
    const slow = () => new Promise((resolve) => setTimeout(resolve)).then(store('first'));

    await Promise.all([
      cache.upload(opening, 'page-3', 'a', slow),
      cache.upload(opening, 'page-3', 'a', store('same')),
      cache.upload(opening, 'page-3', 'b', store('edited')),
    ]);
    const failing = cache.upload(nextOpening, 'page-3', 'b', () => Promise.reject(new Error('Disk full')));
    await expect(failing).rejects.toThrow('Disk full');
    await cache.upload(nextOpening, 'page-3', 'b', store('again'));
    expect(stored).toEqual(['first', 'edited', 'again']);
  });
});
