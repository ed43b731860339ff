import { dataOf } from '#contracts/local-client';
import type { Row } from '#contracts/tables';
import { withPlainAddresses } from '#shared/plain-addresses';
import { localClient } from './client.ts';

export interface FlashcardContent {
  front: string;
  back: string;
  hint: string | null;
  topic: string | null;
  sourcePage: number | null;
}

export interface FlashcardReview {
  box: number;
  dueAt: string;
  reviews: number;
  lapses: number;
}

export interface Flashcard extends FlashcardContent, FlashcardReview {
  id: string;
  deckId: string;
  deckTitle: string;
  position: number;
  starred: boolean;
  createdAt: string;
}

interface CardPlace extends Pick<Flashcard, 'deckId' | 'deckTitle' | 'position'> {
  userId: string;
  documentId: string;
}

const cards = () => localClient.from('flashcards');

const cardOf = (row: Row<'flashcards'>): Flashcard => ({
  id: row.id,
  deckId: row.deck_id,
  deckTitle: row.deck_title,
  front: withPlainAddresses(row.front),
  back: withPlainAddresses(row.back),
  hint: row.hint && withPlainAddresses(row.hint),
  topic: row.topic,
  sourcePage: row.source_page,
  position: row.position,
  starred: row.starred,
  box: row.box,
  dueAt: row.due_at,
  reviews: row.reviews,
  lapses: row.lapses,
  createdAt: row.created_at,
});

const contentColumns = ({ front, back, hint, topic, sourcePage }: FlashcardContent) => ({
  front,
  back,
  hint,
  topic,
  source_page: sourcePage,
});

const reviewColumns = ({ box, dueAt, reviews, lapses }: FlashcardReview) => ({
  box,
  due_at: dueAt,
  reviews,
  lapses,
});

export const flashcardStore = {
  async listFlashcards(documentId: string): Promise<Flashcard[]> {
    const rows = await dataOf(
      cards().select().eq('document_id', documentId).order('created_at').order('position'),
    );
    return rows.map(cardOf);
  },

  async insertFlashcard(place: CardPlace, content: FlashcardContent): Promise<Flashcard> {
    const { userId, documentId, deckId, deckTitle, position } = place;
    const row = {
      user_id: userId,
      document_id: documentId,
      deck_id: deckId,
      deck_title: deckTitle,
      position,
      ...contentColumns(content),
    };
    return cardOf(await dataOf(cards().insert(row).select().single()));
  },

  /** With a `review`, that is stored too. */
  async updateFlashcardContent(
    id: string,
    content: FlashcardContent,
    review?: FlashcardReview,
  ): Promise<void> {
    const changes = { ...contentColumns(content), ...(review && reviewColumns(review)) };
    await dataOf(cards().update(changes).eq('id', id));
  },

  async saveFlashcardReview(id: string, review: FlashcardReview): Promise<void> {
    await dataOf(cards().update(reviewColumns(review)).eq('id', id));
  },

  async deleteFlashcard(id: string): Promise<void> {
    await dataOf(cards().delete().eq('id', id));
  },

  /** Undoes a deletion. */
  async restoreFlashcard(userId: string, documentId: string, card: Flashcard): Promise<void> {
    await dataOf(
      cards().insert({
        id: card.id,
        user_id: userId,
        document_id: documentId,
        deck_id: card.deckId,
        deck_title: card.deckTitle,
        position: card.position,
        starred: card.starred,
        created_at: card.createdAt,
        ...contentColumns(card),
        ...reviewColumns(card),
      }),
    );
  },

  async renameFlashcardDeck(documentId: string, deckId: string, title: string): Promise<void> {
    await dataOf(cards().update({ deck_title: title }).eq('document_id', documentId).eq('deck_id', deckId));
  },

  async deleteFlashcardDeck(documentId: string, deckId: string): Promise<void> {
    await dataOf(cards().delete().eq('document_id', documentId).eq('deck_id', deckId));
  },
};
