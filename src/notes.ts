// What the page posts to the routes of the study notes, and what it gets back.
import type { StudyLanguage } from '#core/prompts/language';
import type { StudyNotesStyle, TypedNote } from '#core/prompts/notes';

export interface PageText {
  /** The position in the PDF, from 1. */
  page: number;
  text: string;
}

interface LectureSources {
  documentId: string;
  /** In the bucket "slides": a picture of each marked page, with its marks, in page order. */
  imagePaths: string[];
  pageTexts: PageText[];
  typedNotes: TypedNote[];
  language: StudyLanguage;
}

export interface NotesRequest extends LectureSources {
  /** The page of each picture. */
  annotationPages: number[];
  typedNoteCount: number;
  style: StudyNotesStyle;
}

export interface NotesUpdateRequest extends LectureSources {
  /** The pages that were marked since the notes were made. */
  pages: number[];
}

/** One line of a streamed answer. The final text is checked and mended, so it replaces the pieces. */
export type StudyStreamEvent<Result = { content: string }> =
  | { type: 'delta'; text: string }
  | ({ type: 'done' } & Result)
  | { type: 'error'; error: string; code?: string };
