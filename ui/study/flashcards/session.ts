// One pass through a deck. A missed card goes to the end of the queue, so an id may stand in it more than once.
import type { FlashcardRating } from './schedule.ts';

export interface Session {
  queue: string[];
  /** At the queue's length, the session is complete. */
  index: number;
  showsBack: boolean;
  showsHint: boolean;
  know: number;
  dontKnow: number;
}

export const faceUp = { showsBack: false, showsHint: false };

export const startSession = (ids: string[]): Session => ({
  queue: ids,
  index: 0,
  know: 0,
  dontKnow: 0,
  ...faceUp,
});

/** The session after the deck has changed: cards that are gone leave the queue, and new ones join its end. */
export function withCards(session: Session, ids: string[]): Session {
  const kept = (entries: string[]) => entries.filter((id) => ids.includes(id));
  const queue = [...kept(session.queue), ...ids.filter((id) => !session.queue.includes(id))];
  const index = kept(session.queue.slice(0, session.index)).length;
  return { ...session, queue, index, ...(queue[index] !== session.queue[session.index] && faceUp) };
}

export const moveTo = (session: Session, index: number): Session =>
  index >= 0 && index < session.queue.length ? { ...session, index, ...faceUp } : session;

export function answer(session: Session, rating: FlashcardRating): Session {
  const { queue, index, know, dontKnow } = session;
  const next = { ...session, index: index + 1, ...faceUp };
  if (rating === 'know') return { ...next, know: know + 1 };
  return { ...next, dontKnow: dontKnow + 1, queue: [...queue, ...queue.slice(index, index + 1)] };
}
