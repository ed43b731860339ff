// Marks go into a PDF as stamps: other readers show a stamp's picture as it is, but redraw a text note in their own fonts.

import { deflateSync } from 'node:zlib';
import type { AnnotationAppearance } from '#contracts/pdf';
import { OWN_STAMP_PREFIX } from '#contracts/pdf';
import type { Page, PdfFile } from '../format/pdf-file.ts';
import type { Update } from '../format/update.ts';
import { decimal, dict, flateStream, PdfString, type Ref, type Value } from '../format/values.ts';
import { embedPicture, type Picture } from './picture.ts';

export interface Stamp extends Omit<AnnotationAppearance, 'png'> {
  picture: Picture;
}

export function embedStamp({ id, text, rect, matrix, picture }: Stamp, add: (object: Value) => Ref) {
  const resources = dict({ XObject: dict({ Image: embedPicture(picture, add) }) });
  const form = flateStream(
    { Type: 'XObject', Subtype: 'Form', BBox: rect, Resources: resources },
    deflateSync(`q ${matrix.map(decimal).join(' ')} cm /Image Do Q`),
  );
  return add(
    dict({
      Type: 'Annot',
      Subtype: 'Stamp',
      Rect: rect,
      NM: PdfString.of(OWN_STAMP_PREFIX + id, 'literal'),
      Contents: PdfString.of(text, 'hex'),
      F: 4, // printed with the page
      AP: dict({ N: add(form) }),
    }),
  );
}

/** The id of the stamp, if the annotation is one of ours. */
export function ownStampId(file: PdfFile, entry: Value): string | undefined {
  try {
    const annotation = file.resolve(entry);
    const name = annotation instanceof Map && file.get(annotation, 'NM');
    if (name instanceof PdfString && name.text.startsWith(OWN_STAMP_PREFIX))
      return name.text.slice(OWN_STAMP_PREFIX.length);
  } catch {} // another program's damaged annotation must not keep the lecture from opening
  return undefined;
}

export function annotationsOf(file: PdfFile, page: Page) {
  const annotations = file.get(page.dict, 'Annots');
  return Array.isArray(annotations) ? annotations : [];
}

export const withAnnotations = (page: Page, annotations: Value[]) =>
  new Map(page.dict).set('Annots', annotations);

/** A page with its links and other programs' annotations. */
export interface BarePage extends Page {
  others: Value[];
  hadOwnStamps: boolean;
}

export function barePages(file: PdfFile): BarePage[] {
  return file.pages().map((page) => {
    const all = annotationsOf(file, page);
    const others = all.filter((entry) => ownStampId(file, entry) === undefined);
    return { ...page, others, hadOwnStamps: others.length < all.length };
  });
}

export const withoutStamps = (page: BarePage): Page =>
  page.hadOwnStamps ? { ref: page.ref, dict: withAnnotations(page, page.others) } : page;

export function removeMivexAnnotations(update: Update, pages: BarePage[]) {
  for (const page of pages) if (page.hadOwnStamps) update.set(page.ref, withoutStamps(page).dict);
}
