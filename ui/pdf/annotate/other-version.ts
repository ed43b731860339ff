// Another program has changed the file while the student writes on it. Their marks stay, and follow their pages.
import type { PageChanges } from '#contracts/pdf';
import {
  type DocumentAnnotations,
  EMPTY_PAGE_ANNOTATIONS,
  type PageAnnotations,
} from '#core/schemas/annotations';
import { joinMarks, missingMarks } from '#shared/marks';
import { movedMarks } from '#shared/moved-marks';
import type { PdfDocument } from '../engine/index.ts';
import { highlights, type PageChange, strokes, texts } from '../marks/index.ts';

export interface OtherVersion {
  doc: PdfDocument;
  /** Missing where the file was the last one again. */
  changes?: PageChanges;
  markedPages: number[];
}

/** Where the document's pages are now, with all that lies on them. */
export interface PageMover {
  page(number: number): number | null;
  marks(annotations: DocumentAnnotations): DocumentAnnotations;
}

/** Whether a page has another number or other measures now. */
export const hasMoves = ({ places, moves }: PageChanges): boolean =>
  moves.length > 0 || places.some((place, index) => place !== index + 1);

/** One for each page of the version. A page that was there before keeps its own, wherever it is now. */
export const pageKeysOf = (
  { doc, changes }: Pick<OtherVersion, 'doc' | 'changes'>,
  before: string[] = [],
): string[] =>
  Array.from({ length: doc.pageCount }, (_, index) => {
    const earlier = changes ? changes.places.indexOf(index + 1) : index;
    return before[earlier] ?? crypto.randomUUID();
  });

const marksById = (annotations: DocumentAnnotations) =>
  new Map(
    [...annotations.values()].flatMap(({ strokes, texts, highlights }) =>
      [...strokes, ...texts, ...highlights].map((mark) => [mark.id, JSON.stringify(mark)]),
    ),
  );

const removeMarks =
  (ids: Set<string>): PageChange =>
  (marks) => {
    const goes = ({ id }: { id: string }) => ids.has(id);
    return highlights.removeWhere(goes)(texts.removeWhere(goes)(strokes.removeWhere(goes)(marks)));
  };

/**
 * What the student has deleted in the other program goes, unless they have changed it here since it was `saved`. What
 * is back there returns here too; to unloaded pages it comes with their other marks.
 */
export function moverTo(
  { changes }: Pick<OtherVersion, 'changes'>,
  saved: DocumentAnnotations,
  now: DocumentAnnotations,
  unloadedPages: number[] = [],
): PageMover {
  const { places, moves = [], deletedMarks = [], returnedMarks = [] } = changes ?? {};
  const page = (number: number) => (places ? (places[number - 1] ?? null) : number);
  const [before, latest] = deletedMarks.length ? [marksById(saved), marksById(now)] : [];
  const deleted = new Set(
    deletedMarks.filter((id) => !latest?.has(id) || latest.get(id) === before?.get(id)),
  );
  const moveOf = new Map(moves);
  const returned = returnedMarks.filter(([place]) => !unloadedPages.includes(place));
  return {
    page,
    marks(annotations) {
      const moved = new Map<number, PageAnnotations>();
      for (const [number, marks] of annotations) {
        const place = page(number);
        if (place === null) continue;
        const left = deleted.size ? removeMarks(deleted)(marks) : marks;
        const move = moveOf.get(number);
        moved.set(place, move ? movedMarks(left, move) : left);
      }
      for (const [place, marks] of returned) {
        const there = moved.get(place) ?? EMPTY_PAGE_ANNOTATIONS;
        moved.set(place, joinMarks(missingMarks(marks, there), there));
      }
      return moved;
    },
  };
}
