// Another program may have removed, added or moved pages. The student's marks must find theirs again.
import * as z from 'zod/mini';
import type { PageMove } from '#shared/moved-marks';
import type { Page, PdfFile } from '../format/pdf-file.ts';
import { PdfString, Stream, type Value } from '../format/values.ts';
import type { Saves } from '../stamps/ownership.ts';
import { annotationsOf, ownStampIn } from '../stamps/stamp.ts';
import { hashOf } from '../stored-file.ts';
import { framesOf, inherited, moveBetween } from './page-frame.ts';
import { type FoundStamp, scalesOf } from './scaled-pages.ts';

/** What tells a page from others. It is kept, so that another program's version can be compared. */
export const pageSignsSchema = z.object({
  /** The hash of its content, with the length and the first bytes, by which that is found in a longer one. */
  content: z.string(),
  length: z.int(),
  start: z.string(),
  /** Its largest picture: scanned pages differ in nothing else. */
  picture: z.string(),
  /** Of the annotations on it, apart from our own. Most programs keep them. */
  names: z.array(z.string()),
  /** Of a page with damaged measures, nothing is known. */
  frame: z.optional(
    z.object({
      width: z.number(),
      height: z.number(),
      matrix: z.readonly(z.tuple([z.number(), z.number(), z.number(), z.number(), z.number(), z.number()])),
    }),
  ),
});
export type PageSigns = z.infer<typeof pageSignsSchema>;

/** In place of the key of a page before the first. */
export const FRONT = 0;
const START_BYTES = 32;
/** Less than this is a part of many contents. */
const LEAST_BYTES = 16;
/** Where a content begins like many others, more tries would take long. */
const MOST_TRIES = 8;

/** What has become of the pages of an earlier version. */
export interface Places {
  /** For each page, its number now, or null if it is gone. */
  places: (number | null)[];
  /** By their numbers before, the pages that are turned, cropped or scaled now. */
  moves: [number, PageMove][];
}

/** Decoded where possible, since programs compress anew. */
function dataOf(file: PdfFile, content: Value): Uint8Array {
  if (!(content instanceof Stream)) return new Uint8Array();
  try {
    return file.decode(content);
  } catch {
    return content.data();
  }
}

function namesOn(file: PdfFile, page: Page, saves: Saves): string[] {
  try {
    return annotationsOf(file, page).flatMap((entry) => {
      const annotation = file.resolve(entry);
      const name = annotation instanceof Map && file.get(annotation, 'NM');
      return name instanceof PdfString && !ownStampIn(file, entry, saves) ? name.text : [];
    });
  } catch {
    return []; // another program's damaged annotation tells nothing
  }
}

/** By its measures alone, since pictures are large. */
function largestPicture(file: PdfFile, page: Page): string {
  try {
    const resources = inherited(file, page, 'Resources');
    const objects = resources instanceof Map ? file.get(resources, 'XObject') : null;
    const pictures = [...(objects instanceof Map ? objects.values() : [])].flatMap((entry) => {
      const object = file.resolve(entry);
      if (!(object instanceof Stream) || file.get(object.dict, 'Subtype') !== 'Image') return [];
      return [['Length', 'Width', 'Height'].map((key) => Number(file.get(object.dict, key)))];
    });
    const [largest = []] = pictures.sort(([one = 0], [other = 0]) => other - one);
    return largest.join(' ');
  } catch {
    return ''; // the engine may know how to draw what surprises us
  }
}

function contentOf(file: PdfFile, page: Page): Buffer {
  const streams = [file.get(page.dict, 'Contents')].flat().map((content) => file.resolve(content));
  return Buffer.concat(streams.map((stream) => dataOf(file, stream)));
}

const digestOf = (content: Buffer) => hashOf(content).digest('base64url');

function holds(content: Buffer, { start, length, content: digest }: PageSigns): boolean {
  const beginning = Buffer.from(start, 'base64');
  let at = content.indexOf(beginning);
  for (let tries = 0; at >= 0 && at + length <= content.length && tries < MOST_TRIES; tries++) {
    if (digestOf(content.subarray(at, at + length)) === digest) return true;
    at = content.indexOf(beginning, at + 1);
  }
  return false;
}

/** Many programs put something around a page's content, which others don't have: a known content inside tells the page. */
function contentSigns(content: Buffer, known: PageSigns[]): Pick<PageSigns, 'content' | 'length' | 'start'> {
  const { length } = content;
  const whole = { content: digestOf(content), length, start: content.toString('base64', 0, START_BYTES) };
  if (known.some((page) => page.content === whole.content)) return whole;
  const inside = known.find((page) => page.length >= LEAST_BYTES && holds(content, page));
  return inside ? { content: inside.content, length: inside.length, start: inside.start } : whole;
}

export function signsOf(file: PdfFile, saves: Saves, known: PageSigns[] = []): PageSigns[] {
  const frames = framesOf(file);
  const longestFirst = known.toSorted((one, other) => other.length - one.length);
  return file.pages().map((page, index) => ({
    ...contentSigns(contentOf(file, page), longestFirst),
    picture: largestPicture(file, page),
    names: namesOn(file, page, saves),
    frame: frames[index],
  }));
}

export const goneSchema = z.object({
  /** The key of the page behind which it stood. */
  after: z.int(),
  /** The last save until then. */
  save: z.int(),
});

/** A page that the library knows. */
export interface PageBefore extends PageSigns {
  key: number;
  /** Only if another program has removed it. */
  gone?: z.infer<typeof goneSchema>;
}

interface Pages {
  /** Those of the version before, followed by those that an earlier version had. */
  before: PageBefore[];
  signs: PageSigns[];
  /** By page number, the latest save that has left a stamp there. */
  savesOn: Map<number, number>;
}

/** The numbers of all pages in their order, each gone one where it was. */
function inOrder(pages: PageBefore[]): number[] {
  const goneBehind = (key: number): number[] =>
    pages.flatMap((page, index) => (page.gone?.after === key ? [index + 1, ...goneBehind(page.key)] : []));
  const present = pages.flatMap(({ key, gone }, index) => (gone ? [] : [index + 1, ...goneBehind(key)]));
  return [...goneBehind(FRONT), ...present];
}

/** Many slides are alike, and so are all empty pages: these are told by the pages around them. */
function placesAmong(
  { before: pages, signs: there, savesOn }: Pages,
  known: [number, number][],
): (number | null)[] {
  const places = new Map(known);
  const taken = new Set(places.values());
  const isFree = (at: number) => !taken.has(at);
  function put(page: number, at: number): void {
    places.set(page, at);
    taken.add(at);
  }
  // Some programs shrink all pictures.
  const arePicturesKept = there.some(
    ({ picture }) => picture && pages.some((page) => page.picture === picture),
  );
  const isLike = (page?: PageSigns, other?: PageSigns) =>
    page?.content === other?.content &&
    (!arePicturesKept || !page?.picture || page.picture === other?.picture);
  function alikeTo(page: number): number[] {
    const one = pages[page - 1];
    // What was saved after a page had gone isn't on that, but on a new copy of another.
    const mayBe = (at: number) => isFree(at) && !(one?.gone && (savesOn.get(at) ?? 0) > one.gone.save);
    return there.flatMap((other, index) => (isLike(one, other) && mayBe(index + 1) ? index + 1 : []));
  }
  /** For each page that has no place yet, `choose` is given the free ones that are like it now. */
  function place(choose: (alike: number[], page: number) => number | undefined, includeGone = false): void {
    for (const [index, { gone }] of pages.entries()) {
      const page = index + 1;
      if (places.has(page) || (gone && !includeGone)) continue;
      const at = choose(alikeTo(page), page);
      if (at) put(page, at);
    }
  }

  function placeByName(among: number[], page: number): number | undefined {
    const names = new Set(pages[page - 1]?.names);
    const named = among.filter((at) => there[at - 1]?.names.some((name) => names.has(name)));
    return named.length === 1 ? named[0] : undefined;
  }

  /** Those alike that have followed the same page keep their order. Gone ones among them return if there is room for all. */
  function placeBehindOthers(): void {
    const groups = new Map<string, { from: number; pages: number[] }>();
    let from = 0;
    for (const page of inOrder(pages)) {
      const at = places.get(page);
      from = at ?? from;
      if (at) continue;
      const { content, picture } = pages[page - 1] ?? {};
      const key = [from, content, arePicturesKept && picture].join();
      const group = groups.get(key) ?? { from, pages: [] };
      group.pages.push(page);
      groups.set(key, group);
    }
    const certain = new Set(taken);
    for (const { from, pages: all } of groups.values()) {
      const until = there.findIndex((_, index) => index + 1 > from && certain.has(index + 1)) + 1 || Infinity;
      const free = alikeTo(all[0] ?? 0).filter((at) => at > from && at < until);
      const wanted = free.length < all.length ? all.filter((page) => !pages[page - 1]?.gone) : all;
      for (const [index, page] of wanted.entries()) {
        const at = free[index];
        if (at) put(page, at);
      }
    }
  }

  place(placeByName, true);
  place((alike, page) => {
    const one = pages[page - 1];
    const isLikeOthers = !one?.length || pages.filter((other) => isLike(one, other)).length > 1;
    return alike.length === 1 && !isLikeOthers ? alike[0] : undefined;
  }, true);
  placeBehindOthers();
  place((alike) => alike[0]);
  // What looks like a gone page is that again, rather than another page that has changed.
  place((alike, page) => (pages[page - 1]?.length ? alike[0] : undefined), true);
  // Some programs write all pages anew.
  const contents = new Set(pages.map(({ content }) => content));
  if (!there.some(({ content }) => contents.has(content))) {
    const all = there.map((_, index) => index + 1);
    place((_, page) => placeByName(all.filter(isFree), page));
  }
  // What isn't recognised was changed where it was, behind the same page, unless another one is there now.
  place((_, page) => {
    const at = (places.get(page - 1) ?? page - 1) + 1;
    return at <= there.length && isFree(at) ? at : undefined;
  });
  return pages.map((_, index) => places.get(index + 1) ?? null);
}

/** `known` are pages whose numbers before and now are certain, `found` the stamps that tell of their size. */
export function findPages(
  pages: Pages,
  { known, found }: { known: [number, number][]; found: FoundStamp[] },
): Places & { moveTo(page: number, place: number): PageMove | undefined } {
  const { before, signs } = pages;
  const places = placesAmong(pages, known);
  function pairOf(page: number, place: number) {
    const [frame, frameNow] = [before[page - 1]?.frame, signs[place - 1]?.frame];
    return frame && frameNow ? { page, frame, frameNow } : undefined;
  }
  const pairs = places.flatMap((place, index) => (place && pairOf(index + 1, place)) || []);
  const inPlace = found.filter(({ page, pageNow }) => places[page - 1] === pageNow);
  const scaleOf = scalesOf(pairs, inPlace);

  function moveTo(page: number, place: number): PageMove | undefined {
    const pair = pairOf(page, place);
    if (!pair) return undefined;
    // A program that writes a page's content anew may also change the space that it is drawn in.
    const isSame = before[page - 1]?.content === signs[place - 1]?.content;
    return scaleOf(pair) ?? (isSame ? moveBetween(pair.frame, pair.frameNow) : undefined);
  }
  const moves = places.flatMap((place, index): [number, PageMove][] => {
    const move = place && moveTo(index + 1, place);
    return move ? [[index + 1, move]] : [];
  });
  return { places, moves, moveTo };
}
