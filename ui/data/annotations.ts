import type { StoredMarks } from '#contracts/pdf';
import {
  EMPTY_PAGE_ANNOTATIONS,
  type PageAnnotations,
  PdfHighlightSchema,
  type Stroke,
  type StrokePoint,
  StrokeSchema,
  TextBoxSchema,
} from '#core/schemas/annotations';
import { workingPdf } from './working-pdf.ts';

/** One damaged mark must not take the others along, since the next save stores what was loaded. */
function readable<Mark>(read: (mark: unknown) => Mark | undefined, json = '[]'): Mark[] {
  const stored: unknown = JSON.parse(json);
  return Array.isArray(stored) ? stored.flatMap((one) => read(one) ?? []) : [];
}

function isComplete(point: Partial<StrokePoint> | null): boolean {
  const { x, y, pressure = -1 } = point ?? {};
  return (
    Number.isFinite(x) && Number.isFinite(y) && Number.isFinite(pressure) && pressure >= 0 && pressure <= 1
  );
}

/** The schema would build each of a page's ten thousand points anew, and the student waits for that. */
function readStroke(stroke: unknown): Stroke | undefined {
  const { points } = (stroke ?? {}) as { points?: unknown };
  if (!Array.isArray(points) || !points.every(isComplete)) return StrokeSchema.safeParse(stroke).data;
  const { data } = StrokeSchema.safeParse({ ...(stroke as Stroke), points: [] });
  return data && { ...data, points };
}

export const readMarks = (stored: StoredMarks): PageAnnotations => ({
  strokes: readable(readStroke, stored.strokes),
  texts: readable((text) => TextBoxSchema.safeParse(text).data, stored.texts),
  highlights: readable((highlight) => PdfHighlightSchema.safeParse(highlight).data, stored.highlights),
});

const MOST_KNOWN = 12;
/** By document and page, the latest last. A page to which the student comes back is decoded and outlined already. */
const known = new Map<string, { hash: string; marks: PageAnnotations }>();

/** Page by page: a semester's handwriting in one lecture takes seconds to decode. */
export async function loadPageAnnotations(documentId: string, page: number): Promise<PageAnnotations> {
  const key = `${documentId}:${page}`;
  const before = known.get(key);
  const answer = await workingPdf.marks(documentId, page, before?.hash);
  known.delete(key);
  if (!answer) return EMPTY_PAGE_ANNOTATIONS;
  const marks = answer.marks ? readMarks(answer.marks) : before?.marks;
  if (!marks) throw new Error('The marks were neither sent nor known.');
  known.set(key, { hash: answer.hash, marks });
  for (const oldest of [...known.keys()].slice(0, -MOST_KNOWN)) known.delete(oldest);
  return marks;
}
