import * as z from 'zod/mini';

const trimmed = (min: number, max: number) => z.string().check(z.trim(), z.minLength(min), z.maxLength(max));

export const flashcardSchema = (pageCount: number) =>
  z.object({
    front: trimmed(1, 1000),
    back: trimmed(1, 4000),
    hint: z.nullish(trimmed(0, 500)),
    topic: trimmed(1, 100),
    sourcePage: z.nullish(z.int().check(z.gte(1), z.lte(pageCount))),
  });

/** Both the format that the model is given and the check of its answer. */
export const flashcardSetSchema = (count?: number, pageCount = 100) =>
  z.object({
    cards: z.array(flashcardSchema(pageCount)).check(z.minLength(count ?? 1), z.maxLength(count ?? 40)),
  });

export const FlashcardSchema = flashcardSchema(100);
export const FlashcardSetSchema = flashcardSetSchema();

export type Flashcard = z.infer<typeof FlashcardSchema>;
