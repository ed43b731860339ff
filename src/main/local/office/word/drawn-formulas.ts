// Word's older formula editor leaves a picture of each formula, and says how far below the line of the text it reaches.
// LibreOffice 7.4 stands every picture on that line, so that formulas float above it, and frames some. It can set the
// text to the middle of a line instead. There it meets the formulas, if they have the right room above and below.
import { atParagraphs, atRuns, withSetting, wordsOf } from './markup.ts';

/** All lengths are in points. */
interface Formula {
  picture: string;
  width: number;
  height: number;
  /** How far it reaches below the line. */
  depth: number;
}

const POINTS: Record<string, number> = { pt: 1, in: 72, cm: 28.35, mm: 2.835, px: 0.75 };

function lengthIn(style: string, name: string): number {
  const [, value, unit = ''] = new RegExp(`(?:^|[";])${name}:([\\d.]+)(\\w+)`).exec(style) ?? [];
  return Number(value ?? 0) * (POINTS[unit] ?? 0);
}

const IS_FORMULA = /ProgID="Equation\./;

function readFormula(run: string): Formula | undefined {
  const [before = '', object, other] = run.split('<w:object');
  if (!object || other !== undefined || !IS_FORMULA.test(object)) return undefined;
  const style = /<v:shape\b[^<>]* style="([^"]*)"/.exec(object)?.[1] ?? '';
  const picture = /<v:imagedata\b(?![^<>]* crop)[^<>]* r:id="([^"]*)"/.exec(object)?.[1];
  const [width, height] = ['width', 'height'].map((name) => lengthIn(style, name));
  if (!picture || !width || !height || style.includes('position:absolute')) return undefined;
  return { picture, width, height, depth: -Number(/<w:position w:val="(-\d+)"/.exec(before)?.[1] ?? 0) / 2 };
}

/** How far the middle of a line lies above the line of its text, as LibreOffice reckons for letters of 11 or 12 points. */
const MIDDLE = 5.3;
/** The editor leaves at least so much empty around a formula. */
const MARGINS = { above: 1, below: 2 };

/** Nobody sees it, and lines would be higher otherwise. */
const TOLERANCE = 1;

/** The least height in which the formula can stand at the right place. */
const roomFor = ({ height, depth }: Formula) =>
  2 * Math.max(depth + MIDDLE - MARGINS.below - TOLERANCE, height - depth - MIDDLE - MARGINS.above);

const DRAWING = 'http://schemas.openxmlformats.org/drawingml/2006';
const emu = (points: number) => Math.round(points * 12_700);

/** A picture's shape, with more or less room above and below the picture than it had. */
function shapeOf({ picture, width, height }: Formula, above: number, below: number): string {
  const size = `cx="${emu(width)}" cy="${emu(above + height + below)}"`;
  const [top, bottom] = [above, below].map((room) => Math.round((-100_000 * room) / height));
  return `<wp:extent ${size}/><wp:wrapNone/><wp:docPr id="1" name=""/><a:graphic xmlns:a="${DRAWING}/main">
    <a:graphicData uri="${DRAWING}/picture"><pic:pic xmlns:pic="${DRAWING}/picture"><pic:nvPicPr>
    <pic:cNvPr id="1" name=""/><pic:cNvPicPr/></pic:nvPicPr><pic:blipFill><a:blip r:embed="${picture}"/>
    <a:srcRect t="${top}" b="${bottom}"/><a:stretch><a:fillRect/></a:stretch></pic:blipFill><pic:spPr>
    <a:xfrm><a:off x="0" y="0"/><a:ext ${size}/></a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom></pic:spPr>
    </pic:pic></a:graphicData></a:graphic>`;
}

const OPENING = `xmlns:wp="${DRAWING}/wordprocessingDrawing" distT="0" distB="0" distL="0" distR="0"`;

const draw = (...shape: Parameters<typeof shapeOf>) =>
  `<w:drawing><wp:inline ${OPENING}>${shapeOf(...shape).replace('<wp:wrapNone/>', '')}</wp:inline></w:drawing>`;

/** LibreOffice 7.4 gives a picture other margins only when it has met it before. So it first meets it off the page. */
function introduce(formula: Formula): string {
  const place = (side: string) =>
    `<wp:position${side} relativeFrom="page"><wp:posOffset>${emu(-3000)}</wp:posOffset></wp:position${side}>`;
  return `<w:r><w:drawing><wp:anchor ${OPENING} simplePos="0" relativeHeight="1" behindDoc="1" locked="0" layoutInCell="0"
    allowOverlap="1"><wp:simplePos x="0" y="0"/>${place('H')}${place('V')}${shapeOf({ ...formula, width: 1, height: 1 }, 0, 0)}
    </wp:anchor></w:drawing></w:r>`;
}

/** Formulas further apart can't stand in one line. */
const LINE_WIDTH = 470;
const LETTER_WIDTH = 5.5;

/**
 * How high each must be drawn. Those that may stand in one line are equally high, because LibreOffice stands them on its
 * lower edge.
 */
function roomsOf(runs: string[], formulas: (Formula | undefined)[]): number[] {
  const groups: { room: number }[] = [];
  let group = { room: 0 };
  let since = 0;
  for (const [index, formula] of formulas.entries()) {
    since += wordsOf(runs[index] ?? '').length * LETTER_WIDTH;
    if (!formula) continue;
    if (since > LINE_WIDTH) group = { room: 0 };
    group.room = Math.max(group.room, roomFor(formula));
    groups[index] = group;
    since = 0;
  }
  return formulas.map((_, index) => groups[index]?.room ?? 0);
}

const LOWERED = /<w:position [^<>]*>/;
const END = '</w:object>';
const OTHERS = /<w:textAlignment|<wp:inline|<w:pict\b/;

/** Whether the text can be set to the middle of its lines. */
function canCentre(paragraph: string, formulas: Formula[], rooms: number[]): boolean {
  const highest = formulas.reduce((most, { height }) => Math.max(most, height), 0);
  const standsOnLine = rooms.some((room) => room > 1.3 * highest + 4);
  const isAlone = formulas.length === 1 && !wordsOf(paragraph).trim() && !paragraph.includes('<m:oMath');
  return !isAlone && !standsOnLine && !OTHERS.test(paragraph);
}

function alignParagraph(paragraph: string): string {
  const runs = paragraph.split(atRuns);
  const formulas = runs.map(readFormula);
  const found = formulas.filter((formula) => formula !== undefined);
  if (found.length === 0) return paragraph;
  const rooms = roomsOf(runs, formulas);
  const isCentred = canCentre(paragraph, found, rooms);
  const drawn = runs.map((run, index) => {
    const formula = formulas[index];
    if (!formula) return run;
    const [before = '', object = ''] = run.replace(LOWERED, '').split('<w:object');
    const after = object.slice(object.indexOf(END) + END.length);
    if (!isCentred) return before + draw(formula, 0, 0) + after;
    const room = rooms[index] ?? 0;
    const below = Math.max(-MARGINS.below, room / 2 - formula.depth - MIDDLE);
    return introduce(formula) + before + draw(formula, room - formula.height - below, below) + after;
  });
  if (!isCentred) return drawn.join('');
  const [settings = '', ...texts] = drawn;
  return withSetting(settings.replace(LOWERED, ''), '<w:textAlignment w:val="center"/>') + texts.join('');
}

const embeddedObjects = /<o:OLEObject\b[^<>]*\/>/g;

/** What is left of a formula for LibreOffice to read is taken away: it would misread it, and the picture is shown then. */
export const alignFormulas = (xml: string): string =>
  IS_FORMULA.test(xml)
    ? xml
        .split(atParagraphs)
        .map(alignParagraph)
        .join('')
        .replace(embeddedObjects, (object) => (IS_FORMULA.test(object) ? '' : object))
    : xml;
