// What the student has typed and not sent yet. The page's local storage has every letter at once, but a browser may
// write it to the disk only a minute later. So the host keeps a copy, which outlasts a power cut.
import { mivex } from './bridge.ts';
import { readStored, removeStored, storedKeys, writeStored } from './storage.ts';
import { createTypingPause } from './typing-pause.ts';

const kinds = [
  'mivex:form:',
  'mivex:assistant-draft:',
  'mivex:assistant-offered:',
  'mivex:assistant-unsent',
] as const;
type DraftKey = `${(typeof kinds)[number]}${string}`;

/** Counts the changes, so that the next start knows which of the two copies is newer. */
const CHANGES = 'mivex:draft-changes';
const countChanges = () => Number(readStored(CHANGES));

const draftKeys = () => storedKeys().filter((key) => kinds.some((kind) => key.startsWith(kind)));

async function copyToHost(): Promise<void> {
  pause.end();
  const texts = Object.fromEntries(draftKeys().map((key) => [key, readStored(key) ?? '']));
  try {
    await mivex().keepDrafts({ changes: countChanges(), texts });
  } catch {} // the page still has them, and the next change tries again
}

const pause = createTypingPause(copyToHost);

/** Only for what may lie on the disk as it is. An empty text ends the draft: it was sent, or given up. */
export function writeDraft(key: DraftKey, text: string): void {
  if (text === (readStored(key) ?? '')) return;
  if (text) writeStored(key, text);
  else removeStored(key);
  writeStored(CHANGES, String(countChanges() + 1));
  if (text) pause.noteTyping();
  else void copyToHost(); // at once, so that it doesn't come back
}

/** After a power cut, the host's copy is the newer one. */
export async function restoreDrafts(): Promise<void> {
  const kept = await mivex().getDrafts();
  if (!kept || kept.changes <= countChanges()) return;
  for (const key of draftKeys()) removeStored(key);
  for (const [key, text] of Object.entries(kept.texts)) writeStored(key, text);
  writeStored(CHANGES, String(kept.changes));
}
