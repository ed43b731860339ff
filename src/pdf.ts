import * as z from 'zod/mini';
import { PdfHighlightSchema, StrokeSchema, TextBoxSchema } from '#core/schemas/annotations';
import { bytesSchema, integerOf, listOf, textOf } from './fields.ts';

export const MAX_APPEARANCE_TEXT = 100_000;
const largestImage = 16 * 1024 * 1024;
const id = z.guid();
const measure = z.number();

export const pageSchema = z.strictObject({
  strokes: z.array(StrokeSchema),
  texts: z.array(TextBoxSchema),
  highlights: z.array(PdfHighlightSchema),
});

/** A picture of marks, to be stamped into the PDF. `rect` and `matrix` are in the PDF's own space. */
export const appearanceSchema = z.strictObject({
  id: textOf(0, 200),
  kind: z.enum(['text', 'ink']),
  text: textOf(0, MAX_APPEARANCE_TEXT),
  png: bytesSchema.check(z.refine((png) => png.byteLength <= largestImage, 'Annotation image is too large')),
  rect: z.tuple([measure, measure, measure, measure]),
  matrix: z.tuple([measure, measure, measure, measure, measure, measure]),
});

export const pdfRequestSchema = z.discriminatedUnion('action', [
  z.strictObject({ action: z.literal('read'), id }),
  z.strictObject({
    action: z.literal('save'),
    id,
    revision: textOf(64, 64),
    page: integerOf(1, 100),
    annotations: pageSchema,
    appearances: listOf(appearanceSchema, 1000),
  }),
  z.strictObject({ action: z.literal('open'), id }),
  z.strictObject({ action: z.literal('reveal'), id }),
]);

export type AnnotationAppearance = z.infer<typeof appearanceSchema>;
export type PdfRequest = z.infer<typeof pdfRequestSchema>;

export interface PdfReadResult {
  /** The PDF to show: without Mivex's own stamps. */
  bytes: Uint8Array;
  /** The SHA-256 of the stored file. A save succeeds only while the file still has it. */
  revision: string;
  externalChanges: boolean;
  needsEmbedding?: boolean;
}

export interface PdfSaveResult {
  revision: string;
}

export interface PdfAnswers {
  read: PdfReadResult;
  save: PdfSaveResult;
  open: PdfSaveResult;
  reveal: PdfSaveResult;
}

/** How the names of the stamps begin that hold the student's marks in a stored PDF. */
export const OWN_STAMP_PREFIX = 'mivex:';
