// Some PDFs say of many glyphs that they are U+FFFD, so that their text can't be found or copied.
// The embedded font itself knows better.
import { deflateSync } from 'node:zlib';
import { decodeRareFilters } from '../format/library.ts';
import type { PdfFile } from '../format/pdf-file.ts';
import type { Update } from '../format/update.ts';
import { asArray, asDict, asStream, flateStream, type Ref, type Value } from '../format/values.ts';
import { unicodeByGlyph } from './glyph-map.ts';

/**
 * A count is captured at the start of a block and is undefined at its end, which is how the loop
 * in repairTextMap tells the two apart.
 */
const blockEdge = /(?:^|[\r\n])[ \t]*(\d+)[ \t]+beginbfchar\b|\bendbfchar\b/g;
const entry = /<([0-9a-f]+)>\s*<([0-9a-f]+)>/gi;

/** Far above any real font's. */
const LARGEST_TEXT_MAP = 2 ** 22;
/** Of all fonts together. A small file can unpack to any size, and name one font a thousand times. */
const MOST_BYTES = 2 ** 27;

export const utf16Hex = (codePoint: number) =>
  Buffer.from(String.fromCodePoint(codePoint), 'utf16le').swap16().toString('hex').toUpperCase();

/**
 * Copies everything but comments, and keeps the line break that ends one. A % within a string in
 * parentheses is text, so the depth of nesting is tracked, and a backslash there takes the next
 * character along: \) closes nothing.
 */
export function withoutComments(text: string) {
  let kept = '';
  let depth = 0;
  let inComment = false;
  for (let at = 0; at < text.length; at++) {
    const letter = text.charAt(at);
    inComment = inComment ? letter !== '\r' && letter !== '\n' : letter === '%' && depth === 0;
    if (inComment) continue;
    kept += letter;
    if (letter === '(') depth++;
    else if (depth && letter === ')') depth--;
    else if (depth && letter === '\\') kept += text.charAt(++at);
  }
  return kept;
}

export function repairTextMap(textMap: string, codes: ReadonlyMap<number, number>) {
  let repaired = 0;
  const repairEntry = (whole: string, source: string, destination: string) => {
    const code = codes.get(Number.parseInt(source, 16));
    // Codes must have four digits, the two bytes of Identity-H. With glyph 3 known as U+00E9,
    // <0003> <FFFD> becomes <0003> <00E9>, while <03> <FFFD> stays.
    if (source.length !== 4 || destination.toUpperCase() !== 'FFFD' || code === undefined) return whole;
    repaired++;
    return `<${source}> <${utf16Hex(code)}>`;
  };
  const repairBlock = (count: string, body: string) => {
    const entries = body.replace(/%[^\r\n]*/g, '');
    // A block is sound if nothing but entries is in it and their number is the declared one.
    // Otherwise it is copied as it stands.
    const isSound = !entries.replace(entry, '').trim() && entries.match(entry)?.length === Number(count);
    return isSound ? entries.replace(entry, repairEntry) : body;
  };
  const source = withoutComments(textMap);
  let text = '';
  let end = 0;
  let open: { count: string; start: number } | undefined;
  for (const { 0: edge, 1: count, index } of source.matchAll(blockEdge)) {
    // A second start before any end is ignored. It then lies within the body, which makes the
    // block unsound.
    if (count !== undefined) open ??= { count, start: index + edge.length };
    else if (open) {
      text += source.slice(end, open.start) + repairBlock(open.count, source.slice(open.start, index));
      end = index;
      open = undefined;
    }
  }
  // The rest includes a block that was opened and not closed, since end moves on at endbfchar
  // alone.
  return { text: text + source.slice(end), repaired };
}

async function dataOf(file: PdfFile, value: Value) {
  const stream = asStream(value);
  const filters = file.filters(stream).map(String);
  // No filter, or FlateDecode alone, is left to the file itself. Any other filter or chain goes to
  // the library.
  const isCommon = filters.length < 2 && filters.every((filter) => filter === 'FlateDecode');
  return isCommon ? file.decode(stream) : decodeRareFilters(stream.data(), filters);
}

type ReadStream = (value: Value) => Promise<Buffer>;

async function recoverFont(update: Update, ref: Ref, read: ReadStream) {
  const { file } = update;
  const font = file.resolve(ref);
  if (!(font instanceof Map) || font.get('Subtype') !== 'Type0' || font.get('Encoding') !== 'Identity-H')
    return 0;
  const mapBytes = await read(file.get(font, 'ToUnicode'));
  // An oversized map becomes empty text, so the next check gives up before the font program is
  // read.
  const textMap = mapBytes.length > LARGEST_TEXT_MAP ? '' : mapBytes.toString();
  if (!/<FFFD>/i.test(textMap)) return 0;

  // Only with this map is a character's code the number of its glyph.
  const glyphs = asDict(file.resolve(asArray(file.get(font, 'DescendantFonts'))[0]));
  if (file.get(glyphs, 'Subtype') !== 'CIDFontType2' || file.get(glyphs, 'CIDToGIDMap') !== 'Identity')
    return 0;
  const program = await read(file.get(asDict(file.get(glyphs, 'FontDescriptor')), 'FontFile2'));

  const { text, repaired } = repairTextMap(textMap, unicodeByGlyph(program));
  // The repaired map is added as a new object. Map.set returns the font itself, which is then
  // stored under its old reference.
  if (repaired) update.set(ref, font.set('ToUnicode', update.add(flateStream({}, deflateSync(text)))));
  return repaired;
}

/** Returns how many characters it repaired. A damaged font stays as it is. */
export async function recoverPdfText(update: Update) {
  let repaired = 0;
  let left = MOST_BYTES;
  const read = async (value: Value) => {
    const data = await dataOf(update.file, value);
    left -= data.length;
    return data;
  };
  for (const ref of update.file.refs()) {
    // Checked between fonts, so the font that exceeds the limit is still finished.
    if (left < 0) break;
    // A font that throws counts as 0, and the loop goes on with the next.
    repaired += await recoverFont(update, ref, read).catch(() => 0);
  }
  return repaired;
}
