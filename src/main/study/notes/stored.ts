import { STUDY_NOTES_PROMPT_VERSION, type StudyNotesStyle } from '#core/prompts/notes';
import type { LocalDatabase } from '../../local/database/index.ts';

interface FinishedNotes {
  documentId: string;
  style: StudyNotesStyle;
  content: string;
  model: string;
  /** How they were made; it follows the prompt's version. */
  method: string;
}

/** Replaces the notes of that style. The database dates them with the moment at which the student asked. */
export function storeNotes(database: LocalDatabase, notes: FinishedNotes): void {
  const { documentId, method, ...columns } = notes;
  const prompt_version = `${STUDY_NOTES_PROMPT_VERSION}+${method}`;
  const row = { document_id: documentId, ...columns, prompt_version, status: 'done', error: null };
  database.mutate('document_notes', row, 'upsert', 'document_id,style');
}
