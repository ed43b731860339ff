// The marks on a page. All measures are page units: PDF points from the top left of the page as it is shown.
import * as z from 'zod/mini';

const positive = z.number().check(z.positive());
const notNegative = z.number().check(z.nonnegative());
/** Milliseconds since the epoch. */
const createdAt = z._default(z.number(), 0);

export const StrokePointSchema = z.object({
  x: z.number(),
  y: z.number(),
  pressure: z._default(z.number().check(z.gte(0), z.lte(1)), 0.5),
});

export const StrokeKindSchema = z.enum(['ink', 'highlight']);

export const StrokeSchema = z.object({
  id: z.string(),
  color: z.string(),
  size: positive,
  points: z.array(StrokePointSchema),
  kind: z._default(StrokeKindSchema, 'ink'),
  createdAt,
});

/** `x` is the left edge, `y` the vertical centre. */
export const TextBoxSchema = z.object({
  id: z.string(),
  x: z.number(),
  y: z.number(),
  color: z.string(),
  fontSize: positive,
  width: z.optional(positive),
  text: z.string(),
});

export const PdfHighlightRectSchema = z.object({
  x: notNegative,
  y: notNegative,
  width: positive,
  height: positive,
});

export const PdfHighlightSchema = z.object({
  id: z.string(),
  text: z.string(),
  color: z.string(),
  rects: z.array(PdfHighlightRectSchema).check(z.minLength(1)),
  createdAt,
});

export const AnnotationSchema = z.object({
  documentId: z.guid(),
  pageNo: z.int().check(z.nonnegative()),
  strokes: z.array(StrokeSchema),
  texts: z._default(z.array(TextBoxSchema), []),
  highlights: z._default(z.array(PdfHighlightSchema), []),
});

export type StrokePoint = z.infer<typeof StrokePointSchema>;
export type Stroke = z.infer<typeof StrokeSchema>;
export type TextBox = z.infer<typeof TextBoxSchema>;
export type PdfHighlightRect = z.infer<typeof PdfHighlightRectSchema>;
export type PdfHighlight = z.infer<typeof PdfHighlightSchema>;

export interface PageAnnotations {
  strokes: Stroke[];
  texts: TextBox[];
  highlights: PdfHighlight[];
}

/** By page number, counted from 1. */
export type DocumentAnnotations = ReadonlyMap<number, PageAnnotations>;

/** Shared by every page without marks: never change it in place. */
export const EMPTY_PAGE_ANNOTATIONS: PageAnnotations = { strokes: [], texts: [], highlights: [] };

/** Of a text box that has none of its own. */
export const DEFAULT_TEXT_WIDTH = 240;
