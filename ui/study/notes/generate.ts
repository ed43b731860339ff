// Gathers what the host needs of the open document, and asks it for notes or for an update.
import type { DocumentAnnotations } from '#core/schemas/annotations';
import * as m from '#messages';
import { streamStudyNotes, updateNotesForPages } from '../../data/notes.ts';
import { flushPendingSaves } from '../../data/pending-saves.ts';
import { uploadChosenPages } from '../../pdf/images/index.ts';
import {
  annotatedPageNumbers,
  collectTypedNotes,
  type OpenDocumentSource,
  readPageTexts,
} from '../../pdf/pane/index.ts';
import { inSentences } from './sentences.ts';
import type { NotesSettings } from './settings.ts';

const TELL_EVERY_MS = 60;

/** The document as it was at `sourceTime`, with all its marks stored. */
interface Lecture extends OpenDocumentSource {
  annotations: DocumentAnnotations;
  userId: string;
  sourceTime: string;
}

interface Progress {
  onLabel(label: string): void;
  /** The notes so far. */
  onText(text: string): void;
}

/** Saving may bring another program's version, with other pages, so the document is asked for afterwards. */
export async function settleLecture(opened: () => OpenDocumentSource, userId: string): Promise<Lecture> {
  if (document.activeElement instanceof HTMLTextAreaElement) {
    document.activeElement.blur(); // a text box takes its text over when it is left
    await new Promise(requestAnimationFrame);
  }
  await flushPendingSaves();
  const source = opened();
  const sourceTime = new Date().toISOString();
  return { ...source, annotations: await source.readAnnotations(), userId, sourceTime };
}

export async function writeNotes(lecture: Lecture, settings: NotesSettings, { onLabel, onText }: Progress) {
  const { documentId, sourceTime, doc, annotations } = lecture;
  const annotationPages = annotatedPageNumbers(annotations, doc.pageCount);
  onLabel(m.study_notes_writing());
  const [imagePaths, extracted] = await Promise.all([
    uploadChosenPages(lecture, annotationPages, (done, total) =>
      onLabel(m.study_preparing_annotations({ done, total })),
    ),
    readPageTexts(doc),
  ]);
  const pageTexts = extracted.map(({ page, text }) => ({ page, text: inSentences(text) }));
  const typedNotes = collectTypedNotes(annotations);
  const sources = { imagePaths, annotationPages, pageTexts, typedNotes, typedNoteCount: typedNotes.length };

  let written = '';
  onLabel(m.study_notes_writing());
  onText(written);
  // Hundreds of pieces may arrive at once; the screen is told of them together.
  const telling = setInterval(() => onText(written), TELL_EVERY_MS);
  return streamStudyNotes({ documentId, sourceTime, ...sources, ...settings }, (piece) => {
    written += piece;
  }).finally(() => clearInterval(telling));
}

export async function updateNotes(
  lecture: Lecture,
  pages: number[],
  { language }: NotesSettings,
  { onLabel }: Progress,
) {
  const { documentId, sourceTime, doc, annotations } = lecture;
  const count = pages.length;
  const updating = count === 1 ? m.study_notes_updating_one() : m.study_notes_updating_other({ count });
  onLabel(updating);
  const [imagePaths, pageTexts] = await Promise.all([
    uploadChosenPages(lecture, pages, (done, total) => onLabel(m.study_preparing_progress({ done, total }))),
    readPageTexts(doc, pages),
  ]);
  const typedNotes = collectTypedNotes(annotations).filter(({ slide }) => pages.includes(slide));
  onLabel(updating);
  return updateNotesForPages({ documentId, sourceTime, pages, imagePaths, pageTexts, typedNotes, language });
}
