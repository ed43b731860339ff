/**
 * Turns a TrueType font's character map around, from glyph number to character code. Generators
 * walk the tables and yield runs of codes lazily, so their checks run inside the try block of
 * unicodeByGlyph, which asks for the glyph of every code in a run. A broken rule throws
 * RejectedFont and empties the result, while a read past the end of the buffer raises another
 * error that goes on to the caller.
 */
const trueTypeVersions = [0x00010000, 0x74727565];
const mostCodes = 2 ** 18;
const lastGlyph = 0xffff;

/** Consecutive codes of a font's character map, and the glyph of each. */
interface Run {
  start: number;
  end: number;
  glyphOf(code: number): number;
}

class RejectedFont extends Error {}

function requireValid(rule: boolean) {
  if (!rule) throw new RejectedFont();
}

const isPlaceholder = (code: number) =>
  code === 0xfffd || (code >= 0xd800 && code <= 0xf8ff) || code >= 0xf0000; // surrogates and private use

/** The character that each glyph of a TrueType font draws, where there is just one. Empty for a rejected font. */
export function unicodeByGlyph(font: Buffer) {
  const codes = new Map<number, number>();
  const ambiguous = new Set<number>();
  let budget = mostCodes;
  try {
    for (const runs of subtables(font)) {
      let previousEnd = -1;
      for (const { start, end, glyphOf } of runs) {
        // The whole run is charged before its codes are walked, so a huge range is refused without
        // the work. The budget is shared by all subtables.
        budget -= end - start + 1;
        requireValid(previousEnd < start && start <= end && budget >= 0);
        previousEnd = end;
        for (let code = start; code <= end; code++) {
          const glyph = glyphOf(code);
          if (!glyph || isPlaceholder(code)) continue;
          // Ambiguous glyphs are deleted after the loops. If they were deleted here, a third code
          // for the same glyph would look like its sole one.
          if ((codes.get(glyph) ?? code) !== code) ambiguous.add(glyph);
          codes.set(glyph, code);
        }
      }
    }
  } catch (error) {
    if (!(error instanceof RejectedFont)) throw error;
    codes.clear();
  }
  for (const glyph of ambiguous) codes.delete(glyph);
  return codes;
}

/** The runs of each Unicode subtable. */
function* subtables(font: Buffer) {
  requireValid(trueTypeVersions.includes(font.readUInt32BE(0)));
  for (let record = 12, end = 12 + 16 * font.readUInt16BE(4); record < end; record += 16) {
    if (font.readUInt32BE(record) !== 0x636d6170) continue; // "cmap"
    const [offset, length] = [font.readUInt32BE(record + 8), font.readUInt32BE(record + 12)];
    requireValid(offset + length <= font.length && length >= 4);
    const table = font.subarray(offset, offset + length);
    const recordsEnd = 4 + 8 * table.readUInt16BE(2);
    requireValid(recordsEnd <= length);
    for (let at = 4; at < recordsEnd; at += 8) {
      const [platform, encoding] = [table.readUInt16BE(at), table.readUInt16BE(at + 2)];
      if (platform !== 0 && !(platform === 3 && (encoding === 1 || encoding === 10))) continue;
      const subtable = table.subarray(table.readUInt32BE(at + 4));
      // An offset beyond the table gives an empty slice, which fails here. Both formats read their
      // header from these 16 bytes and then check their own length.
      requireValid(subtable.length >= 16);
      if (subtable.readUInt16BE(0) === 4) yield segments(subtable);
      if (subtable.readUInt16BE(0) === 12) yield groups(subtable);
    }
  }
}

/** Format 4, for the basic plane. */
function* segments(subtable: Buffer): Generator<Run> {
  const length = subtable.readUInt16BE(2);
  const arrayLength = subtable.readUInt16BE(6);
  const glyphArray = 16 + 4 * arrayLength;
  requireValid(arrayLength % 2 === 0 && glyphArray <= length && length <= subtable.length);
  for (let at = 0; at < arrayLength; at += 2) {
    const start = subtable.readUInt16BE(16 + arrayLength + at);
    const delta = subtable.readInt16BE(16 + 2 * arrayLength + at);
    const rangeOffsetAt = 16 + 3 * arrayLength + at;
    const rangeOffset = subtable.readUInt16BE(rangeOffsetAt);
    const glyphOf = (code: number) => {
      if (code === 0xffff) return 0; // closes every such table
      if (!rangeOffset) return (code + delta) & lastGlyph;
      // The offset counts from its own position in the table. With one segment from 0x61 and an
      // offset of 2, rangeOffsetAt is 22, so 0x61 reads at 24, where the glyph array begins, and
      // 0x62 at 26.
      const entryAt = rangeOffsetAt + rangeOffset + 2 * (code - start);
      requireValid(rangeOffset % 2 === 0 && entryAt >= glyphArray && entryAt + 2 <= length);
      const entry = subtable.readUInt16BE(entryAt);
      // Entry 0 means a missing glyph and stays 0. Adding the delta would make a real glyph of it.
      return entry && (entry + delta) & lastGlyph;
    };
    yield { start, end: subtable.readUInt16BE(14 + at), glyphOf };
  }
}

/** Format 12, for all of Unicode. */
function* groups(subtable: Buffer): Generator<Run> {
  const length = subtable.readUInt32BE(4);
  const groupsEnd = 16 + 12 * subtable.readUInt32BE(12);
  requireValid(groupsEnd <= length && length <= subtable.length);
  for (let at = 16; at < groupsEnd; at += 12) {
    const [start, end] = [subtable.readUInt32BE(at), subtable.readUInt32BE(at + 4)];
    const firstGlyph = subtable.readUInt32BE(at + 8);
    // The last glyph decides: 0x61 to 0x62 from glyph 0xffff would need 65,536.
    requireValid(end <= 0x10ffff && firstGlyph + end - start <= lastGlyph);
    yield { start, end, glyphOf: (code) => firstGlyph + code - start };
  }
}
