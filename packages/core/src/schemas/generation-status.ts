import * as z from 'zod/mini';

/** How far the notes or another generated material of a document have come. */
export const GenerationStatusSchema = z.enum(['pending', 'running', 'done', 'error']);
