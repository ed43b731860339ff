/*
 * Checks the recovery of lost text at three levels: the glyph map of a font, the repair of a text
 * map, and a whole PDF read through the store. The first two use small tables and strings built by
 * hand, so that a case can break one rule at a time. The last one draws pages with a real font
 * whose text map calls every glyph U+FFFD, and compares what another reader finds before and
 * after.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PDFDocument, PDFString } from '@cantoo/pdf-lib';
import { expect, onTestFinished, test } from 'vitest';
import { draw, savePdf } from '../../../../../test/pdfs/drawing.ts';
import { lookAt } from '../../../../../test/pdfs/other-reader.ts';
import { openStore } from '../../../../../test/pdfs/store.ts';
import { unicodeByGlyph } from './glyph-map.ts';
import { repairTextMap } from './recover-text.ts';

/**
 * Fonts store numbers with the high byte first, so the bytes of a little-endian machine are
 * swapped. A negative delta wraps: -96 becomes 0xffa0, which reads back as -96 when taken as
 * signed.
 */
const words = (...values: number[]) => Buffer.from(Uint16Array.from(values).buffer).swap16();
const longs = (...values: number[]) => Buffer.from(Uint32Array.from(values).buffer).swap32();

type Segment = [start: number, end: number, delta: number, rangeOffset?: number];

function format4(segments: Segment[], glyphs: number[] = []) {
  const column = (index: number) => segments.map((segment) => segment[index] ?? 0);
  // The length counts 16 fixed bytes, 8 for a segment and 2 for a glyph entry. The fourth number
  // is twice the segment count, as glyph-map.ts expects, and the zeros are fields that it doesn't
  // read.
  const head = [4, 16 + 8 * segments.length + 2 * glyphs.length, 0, 2 * segments.length, 0, 0, 0];
  // Ends come before starts, with one padding word between them. The order of the columns must
  // match the offsets in segments().
  return words(...head, ...column(1), 0, ...column(0), ...column(2), ...column(3), ...glyphs);
}

const format12 = (...groups: [start: number, end: number, glyph: number][]) =>
  longs(12 << 16, 16 + 12 * groups.length, 0, groups.length, ...groups.flat());

function font(...subtables: Buffer[]) {
  const offsetOf = (index: number) =>
    4 + 8 * subtables.length + Buffer.concat(subtables.slice(0, index)).length;
  // The third word is the high half of a 32-bit offset, so this works for tables below 65,536
  // bytes.
  const records = subtables.map((_, index) => words(0, 3, 0, offsetOf(index)));
  const table = Buffer.concat([words(0, subtables.length), ...records, ...subtables]);
  // The table starts at byte 28, after a header of 12 bytes and one record of 16. The first two
  // words form the version 0x00010000.
  return Buffer.concat([words(1, 0, 1, 0, 0, 0), Buffer.from('cmap'), longs(0, 28, table.length), table]);
}

const ab = format4([[0x61, 0x62, 1 - 0x61]]);

// Several rejected fonts begin with the valid table ab, so an empty result also shows that glyphs
// collected before the failure are dropped. For too many codes, four groups of 65,536 use up the
// budget of 2 ** 18 exactly, and the two codes of ab exceed it.
test.each([
  ['deltas', font(ab), { 1: 'a', 2: 'b' }],
  ['a glyph array with a missing glyph', font(format4([[0x61, 0x63, 1, 2]], [6, 0, 8])), { 7: 'a', 9: 'c' }],
  [
    'two subtables that agree on one glyph only',
    font(ab, format12([0x61, 0x61, 1], [0x1f600, 0x1f601, 2])),
    { 1: 'a', 3: '😁' },
  ],
  [
    'codes that say nothing',
    font(format12([0xd800, 0xd800, 1], [0xf8ff, 0xf8ff, 2], [0xfffc, 0xfffd, 3], [0xf0000, 0xf0000, 5])),
    { 3: '\ufffc' },
  ],
  ['overlapping groups', font(ab, format12([0x70, 0x72, 5], [0x72, 0x73, 9])), {}],
  ['an entry beyond the glyph array', font(format4([[0x61, 0x62, 0, 2]], [6]), ab), {}],
  ['a glyph beyond 65,535', font(format12([0x61, 0x62, 0xffff])), {}],
  ['too many codes', font(ab, ...Array(4).fill(format12([0x10000, 0x1ffff, 0]))), {}],
  ['a cut table', font(ab).subarray(0, -2), {}],
  ['another kind of font', Buffer.concat([Buffer.from('OTTO'), font(ab).subarray(4)]), {}],
])('the glyphs of a font with %s', (_, program, expected) => {
  const letters = [...unicodeByGlyph(program)].map(([glyph, code]) => [glyph, String.fromCodePoint(code)]);
  expect(Object.fromEntries(letters)).toEqual(expected);
});

// Where undefined is expected, the text map must come back unchanged. In the case of short and
// long codes, <03> and <000003> both parse to 3, a known glyph, but don't have four digits.
test.each([
  [
    'a lost letter',
    '2 beginbfchar\n<0003><fffd> <0004> <0041>\nendbfchar',
    '2 beginbfchar\n<0003> <00E9> <0004> <0041>\nendbfchar',
  ],
  [
    'a letter beyond the basic plane',
    '1 beginbfchar <0004> <FFFD> endbfchar',
    '1 beginbfchar <0004> <D83DDE00> endbfchar',
  ],
  [
    'comments',
    '(\\) 5%) % a\n1 beginbfchar % <0001> <0041>\n<0003> <FFFD> endbfchar',
    '(\\) 5%) \n1 beginbfchar \n<0003> <00E9> endbfchar',
  ],
  [
    'short, long and unknown codes',
    '3 beginbfchar <03> <FFFD> <000003> <FFFD> <0009> <FFFD> endbfchar',
    undefined,
  ],
  ['a wrong count', '3 beginbfchar <0003> <FFFD> <0004> <FFFD> endbfchar', undefined],
  ['other things among the entries', '1 beginbfchar <0003> <FFFD> /space endbfchar', undefined],
  ['a range', '1 beginbfrange <0003> <0003> <FFFD> endbfrange', undefined],
])('a text map with %s', (_, textMap, expected) => {
  const codes = new Map([
    [3, 0xe9],
    [4, 0x1f600],
  ]);
  expect(repairTextMap(textMap, codes).text).toBe(expected ?? textMap);
});

/** One page for each font program: it shows these glyphs, and calls every one of them U+FFFD. */
async function lostTextPdf(glyphs: number[], programs: Buffer[], isProtected: boolean) {
  const document = await PDFDocument.create();
  const { context } = document;
  const codes = glyphs.map((glyph) => `<${words(glyph).toString('hex')}>`);
  // The count must equal the number of entries and begin its line, or repairTextMap would leave
  // the block alone.
  const textMap = `begincmap\n${codes.length} beginbfchar\n${codes.map((code) => `${code} <FFFD>`).join('\n')}\nendbfchar\nendcmap`;
  for (const program of programs) {
    const descendant = {
      Type: 'Font',
      Subtype: 'CIDFontType2',
      BaseFont: 'Lost',
      CIDToGIDMap: 'Identity',
      CIDSystemInfo: { Registry: PDFString.of('Adobe'), Ordering: PDFString.of('Identity'), Supplement: 0 },
      FontDescriptor: { Flags: 4, FontFile2: context.register(context.flateStream(program)) },
    };
    // The hexadecimal filter sends the map through decodeRareFilters, while the compressed font
    // takes the common way.
    const ToUnicode = context.register(
      context.stream(`${Buffer.from(textMap).toString('hex')}>`, { Filter: 'ASCIIHexDecode' }),
    );
    const lost = context.obj({
      Type: 'Font',
      Subtype: 'Type0',
      Encoding: 'Identity-H',
      DescendantFonts: [descendant],
      ToUnicode,
    });
    draw(
      document.addPage(),
      `BT /Lost 24 Tf 40 40 Td [${codes.join('')}] TJ ET`,
      'Font',
      'Lost',
      context.register(lost),
    );
  }
  if (isProtected) document.encrypt({ ownerPassword: 'owner', userPassword: '' });
  return Buffer.from(await savePdf(document, !isProtected));
}

test.each([false, true])(
  'the workspace gets the lost text back and the file stays as it is (protected: %s)',
  async (isProtected) => {
    const userData = mkdtempSync(join(tmpdir(), 'lost-text-'));
    const { pdfs, addDocument, close } = openStore(userData);
    onTestFinished(() => close().then(() => rmSync(userData, { recursive: true })));
    const real = readFileSync(
      createRequire(import.meta.url).resolve(
        'pretendard/dist/public/static/alternative/Pretendard-Regular.ttf',
      ),
    );
    const glyphByCode = new Map([...unicodeByGlyph(real)].map(([glyph, code]) => [code, glyph]));
    const glyphs = [...'푸리에'].map((letter) => glyphByCode.get(letter.charCodeAt(0)) ?? 0);
    // The first font ends after 14 bytes, within its first table record, so reading it throws. The
    // second page must be repaired all the same.
    const pdf = await lostTextPdf(glyphs, [real.subarray(0, 14), real], isProtected);
    const id = addDocument(pdf, 2);

    const { bytes } = await pdfs.execute({ action: 'read', id });
    expect([lookAt(pdf, 2).text, lookAt(bytes, 2).text]).toEqual(['\ufffd\ufffd\ufffd', '푸리에']);
    expect(lookAt(bytes, 1).text).toBe(lookAt(pdf, 1).text);
    expect(readFileSync(pdfs.path(id)).equals(pdf)).toBe(true);
  },
);
