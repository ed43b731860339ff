// Where and how the student was reading each document. Without a document id nothing is remembered.
import { readStored, readStoredJson, writeStored } from '../../data/storage.ts';

export function readReadingState(documentId: string | undefined, key: string): unknown {
  return documentId ? readStoredJson(`mivex:reading:${documentId}:${key}`) : null;
}

export function writeReadingState(documentId: string | undefined, key: string, value: unknown): void {
  if (documentId) writeStored(`mivex:reading:${documentId}:${key}`, JSON.stringify(value));
}

export function clampPage(page: number, pageCount: number): number {
  return Number.isFinite(page) ? Math.max(1, Math.min(Math.round(page), Math.floor(pageCount))) : 1;
}

const lastPageKey = (documentId: string) => `mivex:pdf:last-page:${documentId}`;

export const lastPagePreference = {
  read: (documentId: string, pageCount: number): number =>
    clampPage(Number(readStored(lastPageKey(documentId))), pageCount),
  write: (documentId: string, page: number, pageCount: number): void =>
    writeStored(lastPageKey(documentId), String(clampPage(page, pageCount))),
};
