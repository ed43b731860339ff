import { expect, test } from 'vitest';
import { findPrintedPage } from './index.ts';

const pages = Array.from({ length: 12 }, (_, index) => index);
const positions = pages.map((index) => String(index + 1));
const book = pages.map((index) => `Table 7 ${index + 4}`);

test.each<[string, string[], { label: string; pdfLabels?: string[]; found: number[] }]>([
  ['that a book prints', book, { label: '9', found: [6] }],
  [
    'that a book prints, whose PDF only counts its pages',
    book,
    { label: '9', pdfLabels: positions, found: [6] },
  ],
  ['that the PDF counts, where none is printed', ['Cells'], { label: '9', pdfLabels: positions, found: [9] }],
  ['among many others', pages.map((index) => `1 2 3 4 5 6 7 8 9 ${index + 1}`), { label: '11', found: [11] }],
  [
    'that a copy of some pages has from their book',
    pages.map((index) => `${index + 1} / 12 ${index + 101}`),
    { label: '105', pdfLabels: positions, found: [5] },
  ],
  ['of a table', pages.map(() => pages.join(' ')), { label: '5', found: [] }],
  ['of a quiz', ['Cells', ...pages.map(() => 'Growth'), ...book], { label: '9', found: [] }],
])('a page goes by the number %s', (_, texts, { label, pdfLabels = [], found }) => {
  const pageTexts = texts.map((text, index) => ({ page: index + 1, text }));
  expect(findPrintedPage({ pageTexts }, label, pdfLabels)).toEqual(found);
});
