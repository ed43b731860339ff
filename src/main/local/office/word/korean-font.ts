// Most Korean Word files are set in Malgun Gothic, which only Windows has. With any other font, their lines are a third
// lower: pages move, and pictures cover the text around them. So our Korean font takes the measures of that one.
import {
  type FontTables,
  namesTable,
  numbers,
  readFont,
  tableOf,
  tagNumbers,
  writeFont,
} from './font-file.ts';

/** All measures are in thousandths of the letters' height. */
export interface Measures {
  style: string;
  /** Of the signs from "!" to "~". */
  widths: number[];
}

/** Word gives each line the font's own height and a third more. */
const [ABOVE_LINE, BELOW_LINE] = [1290, 440];
const SYLLABLE = 1000;
/** In Korean text, Word makes a space half as wide as a syllable, and narrower after a Latin letter or a digit. */
const [SPACE, LATIN_SPACE] = [500, 352];

export const regular: Measures = {
  style: 'Regular',
  widths: [
    290, 395, 604, 551, 836, 818, 232, 305, 305, 425, 701, 219, 410, 219, 396, 551, 551, 551, 551, 551, 551,
    551, 551, 551, 551, 219, 219, 701, 701, 701, 460, 976, 658, 583, 635, 717, 517, 499, 702, 725, 270, 360,
    590, 480, 917, 765, 773, 571, 773, 610, 543, 534, 703, 634, 954, 603, 563, 583, 305, 396, 305, 701, 426,
    272, 520, 601, 473, 602, 535, 316, 602, 579, 246, 246, 506, 246, 880, 578, 599, 601, 602, 354, 433, 345,
    578, 487, 736, 465, 493, 462, 305, 245, 305, 701,
  ],
};

export const bold: Measures = {
  style: 'Bold',
  widths: [
    323, 415, 634, 580, 878, 859, 262, 358, 358, 446, 719, 262, 414, 262, 439, 580, 580, 580, 580, 580, 580,
    580, 580, 580, 580, 262, 262, 719, 719, 719, 483, 976, 704, 612, 639, 746, 539, 524, 722, 761, 310, 378,
    620, 512, 964, 798, 776, 615, 776, 654, 566, 583, 731, 671, 1010, 633, 606, 612, 358, 439, 358, 719, 447,
    286, 543, 626, 487, 626, 550, 332, 626, 607, 274, 279, 531, 274, 923, 608, 620, 626, 626, 394, 462, 384,
    608, 537, 795, 539, 518, 485, 358, 257, 358, 719,
  ],
};

/** The font's licence asks changed ones for a name of their own. This one is as long as the one that it replaces. */
const [OLD_NAME, NEW_NAME] = ['NotoSansKR-', 'MivexGothic'];
export const FAMILY = 'Mivex Gothic';

/** Our font's first glyph is the empty box. The signs follow, as in ASCII. */
const glyphOf = (sign: string) => sign.charCodeAt(0) - 31;
/** How wide our font draws a syllable, and nothing else. */
const OWN_SYLLABLE = 920;

/** Glyphs from one sign to another. */
function ranges(...signs: string[]): Buffer {
  let count = 0;
  const list = signs.flatMap((range) => {
    const [first, last] = [glyphOf(range), glyphOf(range.slice(-1))];
    count += last - first + 1;
    return [first, last, count - (last - first + 1)];
  });
  return numbers(2, signs.length, ...list);
}

/** Has each sign stand in the middle of its new width, and narrows the spaces between Latin words. */
function positions(shifts: number[]): Buffer {
  const [moves, widens] = [1, 4];
  const centred = tableOf(2, ranges('!~'), moves, shifts.length, ...shifts);
  const [anyLetter, space] = [numbers(2, 0), numbers(1, glyphOf(' '), 1, 1)];
  const spaced = tableOf(
    ...[2, ranges('09', 'AZ', 'az'), widens, 0, anyLetter, space],
    ...[1, 2, 0, LATIN_SPACE - SPACE],
  );
  const scripts = tableOf(1, ...tagNumbers('DFLT'), tableOf(numbers(0, 0xffff, 1, 0), 0));
  const features = tableOf(1, ...tagNumbers('dist'), numbers(0, 2, 0, 1));
  const lookups = tableOf(2, tableOf(1, 0, 1, centred), tableOf(2, 0, 1, spaced));
  return tableOf(1, 0, scripts, features, lookups);
}

function table(font: FontTables, name: string): Buffer {
  const found = font.get(name);
  if (!found) throw new Error(`The Korean font lacks its table ${name}.`);
  return found;
}

function setLineHeight(font: FontTables): void {
  const [lines, windows] = [table(font, 'hhea'), table(font, 'OS/2')];
  numbers(ABOVE_LINE, -BELOW_LINE, 0).copy(lines, 4);
  numbers(ABOVE_LINE, -BELOW_LINE, 0, ABOVE_LINE, BELOW_LINE).copy(windows, 68);
}

function setWidths(font: FontTables, widths: number[]): void {
  const metrics = table(font, 'hmtx');
  const count = table(font, 'hhea').readUInt16BE(34);
  for (let at = 0; at < 4 * count; at += 4)
    if (metrics.readUInt16BE(at) === OWN_SYLLABLE) metrics.writeUInt16BE(SYLLABLE, at);
  metrics.writeUInt16BE(SPACE, 4 * glyphOf(' '));
  const shifts = widths.map((width, index) => {
    const at = 4 * (glyphOf('!') + index);
    const shift = Math.round((width - metrics.readUInt16BE(at)) / 2);
    metrics.writeUInt16BE(width, at);
    return shift;
  });
  font.set('GPOS', positions(shifts));
}

function rename(font: FontTables, style: string): void {
  const outlines = table(font, 'CFF ');
  for (let at = outlines.indexOf(OLD_NAME); at >= 0; at = outlines.indexOf(OLD_NAME, at))
    outlines.write(NEW_NAME, at);
  font.set('name', namesTable({ 1: FAMILY, 2: style, 4: `${FAMILY} ${style}`, 6: NEW_NAME + style }));
}

/** Our font with the room that Word gives the letters, spaces and lines of Malgun Gothic. */
export function measuredFont(file: Buffer, { style, widths }: Measures): Buffer {
  const font = readFont(file);
  setLineHeight(font);
  setWidths(font, widths);
  rename(font, style);
  font.delete('GSUB'); // other signs for Korean text, with widths of their own
  font.delete('DSIG'); // its maker's signature
  return writeFont(font);
}
