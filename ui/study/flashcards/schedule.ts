import * as m from '#messages';
import type { FlashcardReview } from '../../data/flashcards.ts';

export type FlashcardRating = 'know' | 'dont_know';

export const TOP_BOX = 5;

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;
/** How long a card waits in each box. */
const LEITNER_INTERVALS: Record<number, number> = {
  1: 10 * MINUTE,
  2: DAY,
  3: 3 * DAY,
  4: 7 * DAY,
  5: 21 * DAY,
};

export const unlearned = (now: Date): FlashcardReview => ({
  box: 1,
  dueAt: now.toISOString(),
  reviews: 0,
  lapses: 0,
});

export function leitnerSchedule(card: FlashcardReview, rating: FlashcardRating, now: Date): FlashcardReview {
  const box = rating === 'know' ? Math.min(card.box + 1, TOP_BOX) : 1;
  return {
    box,
    dueAt: new Date(now.getTime() + (LEITNER_INTERVALS[box] ?? 10 * MINUTE)).toISOString(),
    reviews: card.reviews + 1,
    lapses: card.lapses + (box < card.box ? 1 : 0),
  };
}

const captions = [m.flashcards_next_1_day, m.flashcards_next_3_days, m.flashcards_next_1_week];

/** When a card of this box comes back if it is known now. */
export const knowCaption = (box: number) => (captions[box - 1] ?? m.flashcards_next_3_weeks)();
