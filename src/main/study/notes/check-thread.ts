// The thread of `checkNotes`. It answers with the notes to store, or ends with the failure of a check.
import { parentPort, workerData } from 'node:worker_threads';
import type { WrittenNotes } from './check.ts';
import { validateStudyNotesEvidence } from './evidence.ts';
import { applyStudyNotesReview } from './review.ts';
import { sanitizeNotesMarkdown } from './sanitize.ts';
import { parseNotes } from './tree.ts';

const { text, inventory }: WrittenNotes = workerData;
const cleaned = sanitizeNotesMarkdown(text);
if (!cleaned.trim()) throw new Error('The summary is incomplete. Try again.');
parentPort?.postMessage(validateStudyNotesEvidence(applyStudyNotesReview(parseNotes(cleaned)), inventory));
