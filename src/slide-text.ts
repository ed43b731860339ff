// The pages made from a PowerPoint deck are pictures, so the words of one that the student has added are kept
// beside each of its documents, where the assistant reads them.
import * as z from 'zod/mini';

/** The text of the whole deck, and which of its documents this is, counted from 0. */
export const slideTextSchema = z.object({ text: z.string(), part: z.int() });
export type SlideText = z.infer<typeof slideTextSchema>;

/** In the bucket "slides". */
export const slideTextPath = (userId: string, documentId: string) => `${userId}/${documentId}/text.json`;
