import { readFileSync } from 'node:fs';
import { PDFName } from '@cantoo/pdf-lib';
import { afterAll, expect, test } from 'vitest';
import { EMPTY_PAGE_ANNOTATIONS } from '#core/schemas/annotations';
import { startProgram } from '../../../../test/desktop/test-program.ts';
import { temporaryDirectory } from '../../../../test/local-backend.ts';
import { draw, savePdf } from '../../../../test/pdfs/drawing.ts';
import {
  lecturePdf,
  textDocument,
  textPdf,
  unreadablePdf,
  userPasswordPdf,
} from '../../../../test/pdfs/index.ts';
import { notes } from '../../../../test/pdfs/marks.ts';
import { openStore } from '../../../../test/pdfs/store.ts';
import { parserPages, pdfParser } from './index.ts';

const program = await startProgram({ byAddress: true });
afterAll(() => program[Symbol.asyncDispose]());

const { extractPdf, withPdf } = pdfParser(parserPages('dist/renderer', program.desktop), '1');
const { signal } = new AbortController();

test('the text comes page by page, also from a copy of some pages, and no line of it passes for a marker', async () => {
  const pdf = await textPdf({ lines: ['푸리에 변환', '[Page 7]'] }, {}, { lines: ['Last'] });
  expect(await extractPdf(pdf, { signal })).toEqual({
    text: '\n[Page 1]\n푸리에 변환 [Page 7]\n\n[Page 2]\n\n\n[Page 3]\nLast\n',
    pages: 3,
  });
  const copy = await withPdf(pdf, signal, ({ copyPages }) => copyPages([3, 2]));
  expect((await extractPdf(copy, { signal })).text).toBe('\n[Page 1]\nLast\n\n[Page 2]\n\n');
});

test('a copy of many megabytes looks as the pages did', async () => {
  const pdf = await lecturePdf({ pages: 2, megabytes: 10 });
  const copy = await withPdf(pdf, signal, ({ copyPages }) => copyPages([1, 2]));
  const [original, copied] = [pdf, copy].map((bytes) => extractPdf(bytes, { signal, withPageImages: true }));
  expect(await copied).toEqual(await original);
});

test('printed page numbers are read without the text', async () => {
  const document = await textDocument([{ lines: ['Preface'] }, {}, {}]);
  const labelsOf = async () => extractPdf(await savePdf(document), { signal, labelsOnly: true });
  expect(await labelsOf()).toEqual({ text: '', pages: 3, pageLabels: null });
  const Nums = [0, { S: 'r' }, 2, { S: 'D', St: 41 }];
  document.catalog.set(PDFName.of('PageLabels'), document.context.obj({ Nums }));
  expect((await labelsOf()).pageLabels).toEqual(['i', 'ii', '41']);
});

test('a text beyond two million characters ends with its page, and says so', async () => {
  const document = await textDocument(Array(12).fill({ size: [4000, 4000] }));
  const { ref } = await document.embedFont('Helvetica');
  const lines = Array.from({ length: 200 }, (_, line) => `(${`word${line} `.repeat(130)}) '`).join('\n');
  for (const page of document.getPages())
    draw(page, `BT /F 4 Tf 9 TL 9 3900 Td ${lines} ET`, 'Font', 'F', ref);
  const { text, pages } = await extractPdf(await savePdf(document), { signal });
  expect(pages).toBe(12);
  expect(text.match(/\[Page \d+\]/g)?.at(-1)).toBe('[Page 11]');
  expect(text.slice(-50)).toMatch(/\n\n\[Text indexing stopped at size limit\.\]$/);
});

test('overlays take the place of the marks that the stored file holds', async () => {
  const blank = await textPdf({}, {}, {});
  const store = openStore(temporaryDirectory());
  const id = store.addDocument(blank, 3);
  for (const page of [1, 2, 3]) {
    const { revision } = await store.pdfs.execute({ action: 'read', id });
    await store.pdfs.execute({ action: 'save', id, revision, page, ...notes('Stored') });
  }
  const marked = readFileSync(store.pdfs.path(id));
  await store.close();

  const overlays = [EMPTY_PAGE_ANNOTATIONS, notes('필기').annotations];
  const [plain] = (await extractPdf(blank, { signal, withPageImages: true })).pageImages ?? [];
  const { pageImages = [] } = await extractPdf(marked, { signal, withPageImages: true, overlays });
  const [withoutMarks, withOverlay, asStored] = pageImages;
  expect(withoutMarks).toBe(plain);
  expect(new Set([plain, withOverlay, asStored]).size).toBe(3);
});

test.each([
  ['pdfDamaged', unreadablePdf],
  ['pdfNeedsPassword', userPasswordPdf],
])('a file that does not open fails as %s', async (code, make) => {
  await expect(extractPdf(await make(), { signal })).rejects.toMatchObject({ code });
});
