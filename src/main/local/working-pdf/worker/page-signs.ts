// What tells a page from others, in whatever version of the file it stands.
import * as z from 'zod/mini';
import type { Page, PdfFile } from '../format/pdf-file.ts';
import { PdfString, Stream, type Value } from '../format/values.ts';
import type { Saves } from '../stamps/ownership.ts';
import { annotationsOf, ownStampIn } from '../stamps/stamp.ts';
import { hashOf } from '../stored-file.ts';
import { framesOf, inherited } from './page-frame.ts';

/** They are kept, so that another program's version can be compared. */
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

/** What a page was in an earlier version of the file, which may come back. */
export const earlierSignsSchema = z.object({ content: z.string(), length: z.int(), picture: z.string() });
export type EarlierSigns = z.infer<typeof earlierSignsSchema>;

const START_BYTES = 32;
/** Less than this is a part of many contents. */
const LEAST_BYTES = 16;
/** Where a content begins like many others, more tries would take long. */
const MOST_TRIES = 8;

/** Decoded where possible, since programs compress anew. */
function dataOf(file: PdfFile, content: Value): Uint8Array {
  if (!(content instanceof Stream)) return new Uint8Array();
  try {
    return file.decode(content, true);
  } catch {} // compressed in another way
  try {
    return content.data(true);
  } catch {
    return new Uint8Array(); // other readers may still show it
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
    const objects = resources instanceof Map ? file.shared(resources.get('XObject')) : null;
    const pictures = [...(objects instanceof Map ? objects.values() : [])].flatMap((entry) => {
      const object = file.shared(entry);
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
function contentSigns(
  content: Buffer,
  known: PageSigns[],
  contents: Set<string>,
): Pick<PageSigns, 'content' | 'length' | 'start'> {
  const { length } = content;
  const whole = { content: digestOf(content), length, start: content.toString('base64', 0, START_BYTES) };
  if (contents.has(whole.content)) return whole;
  const inside = known.find((page) => page.length >= LEAST_BYTES && holds(content, page));
  return inside ? { content: inside.content, length: inside.length, start: inside.start } : whole;
}

export function signsOf(
  file: PdfFile,
  saves: Saves,
  known: (PageSigns & { earlier?: EarlierSigns[] })[] = [],
): PageSigns[] {
  const frames = framesOf(file);
  const longestFirst = known.toSorted((one, other) => other.length - one.length);
  const contents = new Set(
    known.flatMap((page) => [page, ...(page.earlier ?? [])].map(({ content }) => content)),
  );
  return file.pages().map((page, index) => ({
    ...contentSigns(contentOf(file, page), longestFirst, contents),
    picture: largestPicture(file, page),
    names: namesOn(file, page, saves),
    frame: frames[index],
  }));
}
