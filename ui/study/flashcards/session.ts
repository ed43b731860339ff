// One pass through a deck. A missed card goes to the end of the queue, so an id may stand in it more than once.
import type { FlashcardRating } from './schedule.ts';

export interface Session {
  queue: string[];
  /** At the queue's length, the session is complete. */
  index: number;
  /** The queue's length when the student went back from its end. Until it grows, they may go there again. */
  seenEnd?: number;
  showsBack: boolean;
  showsHint: boolean;
  know: number;
  dontKnow: number;
  /** Where deleted cards were, which may come back. */
  places: ReadonlyMap<string, number>;
}

export const faceUp = { showsBack: false, showsHint: false };

export const startSession = (ids: string[], index = 0): Session => ({
  queue: ids,
  index,
  know: 0,
  dontKnow: 0,
  places: new Map(),
  ...faceUp,
});

/**
 * The session after the deck has changed: cards that are gone leave the queue, and new ones join its end. One that comes
 * back is where it was, and shown. Of a deck that was written anew, the student has reviewed nothing.
 */
export function withCards(session: Session, ids: string[]): Session {
  if (!session.queue.some((id) => ids.includes(id))) return startSession(ids);
  const current = session.queue[session.index];
  const kept = (entries: string[]) => entries.filter((id) => ids.includes(id));
  const placeOf = (id: string) =>
    kept(session.queue.slice(0, id === current ? session.index : session.queue.indexOf(id))).length;
  const gone = session.queue.filter((id) => !ids.includes(id)).map((id) => [id, placeOf(id)] as const);
  const places = new Map([...session.places, ...gone]);

  const queue = kept(session.queue);
  let index = kept(session.queue.slice(0, session.index)).length;
  for (const id of ids.filter((id) => !session.queue.includes(id))) {
    const place = places.get(id);
    if (place !== undefined) index = Math.min(place, queue.length);
    queue.splice(place === undefined ? queue.length : index, 0, id);
    places.delete(id);
  }
  return { ...session, queue, index, places, ...(queue[index] !== current && faceUp) };
}

/** Only an answer to the last card leads to the end at first, but nobody needs to rate it again to come back there. */
export function moveTo(session: Session, index: number): Session {
  const end = session.queue.length;
  const seenEnd = session.index === end ? end : session.seenEnd;
  const last = seenEnd === end ? end : end - 1;
  return index >= 0 && index <= last ? { ...session, index, seenEnd, ...faceUp } : session;
}

export function answer(session: Session, rating: FlashcardRating): Session {
  const { queue, index, know, dontKnow } = session;
  const next = { ...session, index: index + 1, ...faceUp };
  if (rating === 'know') return { ...next, know: know + 1 };
  return { ...next, dontKnow: dontKnow + 1, queue: [...queue, ...queue.slice(index, index + 1)] };
}
