// Another program has changed the file while the student writes on it. In its version, the marks that it had seen are
// part of the pages: seen, but no longer edited here.
import type { PdfReadResult } from '#contracts/pdf';
import type { DocumentAnnotations, PageAnnotations } from '#core/schemas/annotations';
import { movedMarks } from '#shared/moved-marks';
import type { PdfDocument } from '../engine/index.ts';
import { highlights, joinMarks, marksOn, type PageChange, strokes, texts } from '../marks/index.ts';

export interface OtherVersion extends Pick<PdfReadResult, 'places' | 'moves'> {
  doc: PdfDocument;
  /** The pages with marks that can still be edited. */
  markedPages: number[];
  /** Those of them whose marks are yet to be stamped into it. */
  pagesToEmbed: number[];
}

interface Mark {
  id: string;
}

const removeMarks =
  (goes: (mark: Mark) => boolean): PageChange =>
  (marks) =>
    highlights.removeWhere(goes)(texts.removeWhere(goes)(strokes.removeWhere(goes)(marks)));

const marksById = ({ strokes, texts, highlights }: PageAnnotations) =>
  new Map<string, Mark>([...strokes, ...texts, ...highlights].map((mark) => [mark.id, mark]));

export const placeIn = ({ places }: Pick<OtherVersion, 'places'>, page: number): number | null =>
  places ? (places[page - 1] ?? null) : page;

/** One for each page of the version. A page that was there before keeps its own, wherever it is now. */
export const pageKeysOf = (
  { doc, places }: Pick<OtherVersion, 'doc' | 'places'>,
  before: string[] = [],
): string[] =>
  Array.from({ length: doc.pageCount }, (_, index) => {
    const earlier = places ? places.indexOf(index + 1) : index;
    return before[earlier] ?? crypto.randomUUID();
  });

/**
 * Moves an editor's marks onto the version. Of those that were `saved` before, it has as part of its pages what isn't
 * among the `editable` ones now. What the student had deleted by then is neither: the `refused` marks, by page, lack it.
 */
export function moverTo(
  version: Pick<OtherVersion, 'places' | 'moves'>,
  saved: DocumentAnnotations,
  editable: DocumentAnnotations,
  refused: DocumentAnnotations = new Map(),
) {
  const inPages = new Map(
    [...saved].map(([page, marks]) => {
      const left = marksById(marksOn(editable, placeIn(version, page) ?? 0));
      const remaining = marksById(refused.get(page) ?? marks);
      return [page, new Map([...marksById(marks)].filter(([id]) => remaining.has(id) && !left.has(id)))];
    }),
  );

  const moves = new Map(version.moves);

  const move = (annotations: DocumentAnnotations, goes: (mark: Mark, asSaved: Mark) => boolean) => {
    const moved = new Map<number, PageAnnotations>();
    for (const [page, marks] of annotations) {
      const place = placeIn(version, page);
      const gone = inPages.get(page);
      if (place === null) continue;
      const left = gone?.size
        ? removeMarks((mark) => {
            const asSaved = gone.get(mark.id);
            return asSaved !== undefined && goes(mark, asSaved);
          })(marks)
        : marks;
      const shift = moves.get(page);
      moved.set(place, joinMarks(shift ? movedMarks(left, shift) : left, marksOn(moved, place)));
    }
    return moved;
  };

  return {
    place: (page: number) => placeIn(version, page),
    /** What the student has changed meanwhile stays, in its new form. */
    now: (annotations: DocumentAnnotations) =>
      move(
        annotations,
        (mark, asSaved) => mark === asSaved || JSON.stringify(mark) === JSON.stringify(asSaved),
      ),
    /** An undo must bring no mark back that is part of a page. */
    before: (annotations: DocumentAnnotations) => move(annotations, () => true),
  };
}
