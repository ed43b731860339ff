// A stored PDF is the document's own bytes, the base, followed by one section with all current stamps.
// A save cuts that section off and appends it anew: its cost follows the marks, and the file never grows.
import { randomBytes } from 'node:crypto';
import { PdfFile, type Section } from '../format/pdf-file.ts';
import {
  closingLines,
  endOf,
  type FileEnd,
  type WrittenObject,
  writeObject,
  writeUpdate,
} from '../format/update.ts';
import { dict, PdfString, Ref, unusual, type Value } from '../format/values.ts';
import { isKnownSave, type Saves, type StampName } from './ownership.ts';
import {
  type BarePage,
  barePages,
  embedStamp,
  emptyDrawnForms,
  type Stamp,
  withAnnotations,
} from './stamp.ts';

export interface StampedPdf {
  base: FileEnd;
  pages: BarePage[];
  /** By page number: the objects of its stamps, and last the page that lists them. */
  stamped: ReadonlyMap<number, WrittenObject[]>;
}

/**
 * In the section's trailer: the length of the base, the offset of the section's cross-references, random bytes, the
 * document, and the number of the save.
 */
const sectionKey = 'MivexMarks';

/** The file without our section, and the file as the next save needs to know it. */
export function openStampedPdf(bytes: Buffer, saves: Saves): { baseFile: PdfFile; pdf: StampedPdf } {
  const file = new PdfFile(bytes);
  file.requireSoundPlaces();
  const length = baseLength(file, saves);
  const baseFile = length ? new PdfFile(bytes.subarray(0, length)) : file;
  const pages = barePages(baseFile, saves);
  return {
    baseFile,
    pdf: { base: endOf(baseFile), pages, stamped: length ? readSection(file, pages) : new Map() },
  };
}

/** The number of this document's save that wrote the section, or 0 if an earlier version of Mivex did. */
function saveOf({ offset, trailer }: Section, saves: Saves): number | undefined {
  const [, writtenAt, , document, save] = [trailer.get(sectionKey)].flat();
  if (writtenAt !== offset) return undefined; // other programs copy the key into their own trailers
  if (!(document instanceof PdfString)) return saves.hasNameless ? 0 : undefined;
  return isKnownSave({ document: document.text, save: Number(save) }, saves) ? Number(save) : undefined;
}

/** What another document's save has added, or one that this library doesn't know, is part of the base. */
function baseLength({ bytes, newest }: PdfFile, saves: Saves) {
  const [length] = [newest.trailer.get(sectionKey)].flat();
  const closing = closingLines(newest.offset);
  const isWhole = bytes.toString('latin1', bytes.length - closing.length) === closing;
  return isWhole && saveOf(newest, saves) !== undefined && typeof length === 'number' ? length : undefined;
}

/** The save that another program has appended its changes to. A program that writes the file anew tells of none. */
export const appendedTo = ({ sections }: PdfFile, saves: Saves): number =>
  sections.flatMap((section) => saveOf(section, saves) ?? [])[0] ?? 0;

function readSection({ bytes, newest }: PdfFile, pages: BarePage[]) {
  const places = [...newest.places]
    .flatMap(([number, place]) => (place && 'offset' in place ? [{ number, ...place }] : []))
    .filter(({ offset }) => offset < newest.offset)
    .sort((one, other) => one.offset - other.offset);
  const pageNumbers = new Map(pages.map(({ ref }, index) => [ref.number, index + 1]));
  const stamped = new Map<number, WrittenObject[]>();
  const objects: WrittenObject[] = [];
  places.forEach(({ number, generation, offset }, index) => {
    const written = bytes.subarray(offset, places[index + 1]?.offset ?? newest.offset);
    objects.push({ ref: new Ref(number, generation), bytes: written });
    const page = pageNumbers.get(number);
    if (page) stamped.set(page, objects.splice(0));
  });
  return objects.length ? unusual('stamps without a page') : stamped;
}

/** With copies of its stamps, so that the file that they were read from can leave the memory. */
export function detached(pdf: StampedPdf): StampedPdf {
  const copy = ({ ref, bytes }: WrittenObject) => ({ ref, bytes: Buffer.from(bytes) });
  return { ...pdf, stamped: new Map([...pdf.stamped].map(([page, objects]) => [page, objects.map(copy)])) };
}

/** The PDF with exactly these stamps of ours on one page. */
export function stampPage(
  pdf: StampedPdf,
  pageNumber: number,
  stamps: Stamp[],
  save: Omit<StampName, 'id'>,
): StampedPdf {
  const page = pdf.pages[pageNumber - 1];
  if (!page) throw new Error('PDF page not found.');
  const stamped = new Map(pdf.stamped);
  stamped.delete(pageNumber);
  if (!stamps.length && !page.hadOwnStamps) return { ...pdf, stamped };

  const taken = new Set([...stamped.values()].flat().map(({ ref }) => ref.number));
  const objects: WrittenObject[] = [];
  let next = pdf.base.size;
  const add = (object: Value) => {
    while (taken.has(next)) next++;
    const ref = new Ref(next++);
    objects.push(writeObject(ref, object, pdf.base.encryption));
    return ref;
  };
  emptyDrawnForms(page, (form, empty) => {
    if (!taken.has(form.number)) objects.push(writeObject(form, empty, pdf.base.encryption));
  });
  const annotations = [...page.others, ...stamps.map((stamp) => embedStamp(stamp, save, add))];
  objects.push(writeObject(page.ref, withAnnotations(page, annotations), pdf.base.encryption));
  return { ...pdf, stamped: stamped.set(pageNumber, objects) };
}

/** What follows the base. It is never the same twice, so that every save gives the file a new revision. */
export function writeSection({ base, stamped }: StampedPdf, { document, save }: Omit<StampName, 'id'>) {
  return writeUpdate(base, [...stamped.values()].flat(), (offset) => {
    const random = new PdfString(randomBytes(8), 'hex');
    return dict({ [sectionKey]: [base.length, offset, random, PdfString.of(document, 'literal'), save] });
  });
}
