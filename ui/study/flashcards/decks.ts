import type { DeckSize } from '#contracts/practice';
import type { Flashcard } from '../../data/flashcards.ts';
import { TOP_BOX } from './schedule.ts';

/** A deck has no row of its own: it is the cards that share its id. */
export interface FlashcardDeck {
  id: string;
  title: string;
  cards: Flashcard[];
  dueCount: number;
  masteredPercent: number;
  /** Of its latest card. */
  createdAt: string;
}

function deckOf(id: string, unordered: Flashcard[], now: Date): FlashcardDeck {
  const cards = unordered.toSorted(
    (one, other) => one.position - other.position || one.id.localeCompare(other.id),
  );
  const masteredCount = cards.filter(({ box }) => box === TOP_BOX).length;
  return {
    id,
    title: cards[0]?.deckTitle ?? '',
    cards,
    dueCount: cards.filter(({ dueAt }) => new Date(dueAt) <= now).length,
    masteredPercent: Math.round((masteredCount * 100) / cards.length),
    createdAt:
      cards
        .map(({ createdAt }) => createdAt)
        .sort()
        .at(-1) ?? '',
  };
}

/** The newest first. */
export function groupCardsIntoDecks(cards: Flashcard[], now: Date): FlashcardDeck[] {
  const cardsOf = (id: string) => cards.filter(({ deckId }) => deckId === id);
  return [...new Set(cards.map(({ deckId }) => deckId))]
    .map((id) => deckOf(id, cardsOf(id), now))
    .sort(
      (one, other) => other.createdAt.localeCompare(one.createdAt) || one.title.localeCompare(other.title),
    );
}

export function regenerateDeckSize(cardCount: number): DeckSize {
  if (cardCount <= 20) return 15;
  return cardCount <= 32 ? 25 : 40;
}
