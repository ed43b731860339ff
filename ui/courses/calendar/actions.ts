import { createContext } from 'react';

export interface EventActions {
  openSource(sourceId: string): void;
  /** Settles when the host has saved the mark. */
  complete(eventId: string, completed: boolean): Promise<void>;
}

export const EventActionsContext = createContext<EventActions | null>(null);
