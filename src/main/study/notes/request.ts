// Brings what the page posts within its limits. What can't be mended is refused.
import type { NotesRequest, NotesUpdateRequest, PageText } from '#contracts/notes';
import { studyLanguageOverride } from '#core/prompts/language';
import { normalizeStudyNotesStyle, type TypedNote } from '#core/prompts/notes';
import { singleSpaced } from '#shared/plain-words';
import { currentLanguage } from '../../local/request-context.ts';

const MAX_PAGES = 110;
const MAX_TYPED_NOTES = 200;
const MAX_TYPED_NOTE_CHARS = 2000;
const MAX_PAGE_TEXT_CHARS = 12_000;
const MAX_PAGE_TEXT_TOTAL_CHARS = 250_000;

type Unchecked<Fields> = { [Name in keyof Fields]?: unknown };

const isRecord = (value: unknown): value is object => typeof value === 'object' && value !== null;
const fieldsOf = <Fields>(value: unknown): Unchecked<Fields> => (isRecord(value) ? value : {});
const recordsOf = <Fields>(value: unknown, limit?: number): Unchecked<Fields>[] =>
  Array.isArray(value) ? value.slice(0, limit).filter(isRecord) : [];

const wholeNumber = (value: unknown, least: number) => Math.max(least, Math.floor(Number(value)) || 0);
const isPage = (page: number) => Number.isInteger(page) && page >= 1 && page <= MAX_PAGES;
const isFilled = (value: unknown): value is string => typeof value === 'string' && value !== '';
const languageOf = (requested: unknown) => studyLanguageOverride(requested) ?? currentLanguage();

const arePicturesOf = (paths: unknown[], pages: number[]): paths is string[] =>
  paths.length === pages.length &&
  paths.every((path, index) => isFilled(path) && path.endsWith(`/page-${pages[index]}.jpg`));

export function normalizeNotesInput(data: unknown): NotesRequest {
  const { documentId, imagePaths, ...sent } = fieldsOf<NotesRequest>(data);
  if (!isFilled(documentId) || !Array.isArray(imagePaths))
    throw new Error('documentId and page image paths are required');
  if (imagePaths.length > MAX_PAGES) throw new Error('Too many pages');
  const typedNotes = sanitizeTypedNotes(sent.typedNotes);
  return {
    documentId,
    imagePaths,
    annotationPages: sanitizeAnnotationPages(sent.annotationPages, imagePaths),
    typedNotes,
    typedNoteCount: typedNotes.length || wholeNumber(sent.typedNoteCount, 0),
    pageTexts: sanitizePageTexts(sent.pageTexts),
    style: normalizeStudyNotesStyle(sent.style),
    language: languageOf(sent.language),
  };
}

function sanitizeAnnotationPages(value: unknown, imagePaths: unknown[]): number[] {
  if (value === undefined && imagePaths.length > 0) return imagePaths.map((_, index) => index + 1);
  if (!Array.isArray(value) || value.length !== imagePaths.length)
    throw new Error('Each annotated page image needs a matching page number');
  const pages = value.map((page) => wholeNumber(page, 0));
  if (!pages.every(isPage) || new Set(pages).size < pages.length)
    throw new Error('Annotated page numbers must be unique valid PDF pages');
  if (pages.some((page, index) => page < (pages[index - 1] ?? 0)))
    throw new Error('Annotated page numbers must be in ascending order');
  if (!arePicturesOf(imagePaths, pages))
    throw new Error('Annotated page images must match their PDF page numbers');
  return pages;
}

const sanitizeTypedNotes = (value: unknown): TypedNote[] =>
  recordsOf<TypedNote>(value, MAX_TYPED_NOTES)
    .map(({ slide, text }) => ({
      slide: wholeNumber(slide, 1),
      text: singleSpaced(String(text ?? '')).slice(0, MAX_TYPED_NOTE_CHARS),
    }))
    .filter(({ text }) => text !== '');

function sanitizePageTexts(value: unknown): PageText[] {
  let budget = MAX_PAGE_TEXT_TOTAL_CHARS;
  return recordsOf<PageText>(value, MAX_PAGES).flatMap((entry) => {
    const text = String(entry.text ?? '')
      .replace(/[ \t]+/g, ' ')
      .replace(/\n{3,}/g, '\n\n')
      .trim()
      .slice(0, Math.min(MAX_PAGE_TEXT_CHARS, budget))
      .trim();
    budget -= text.length;
    return text ? { page: Math.min(MAX_PAGES, wholeNumber(entry.page, 1)), text } : [];
  });
}

/** Undefined for a request that is refused. */
export function normalizeUpdateInput(data: unknown): NotesUpdateRequest | undefined {
  const { documentId, imagePaths, ...sent } = fieldsOf<NotesUpdateRequest>(data);
  if (!isFilled(documentId) || !Array.isArray(sent.pages) || !Array.isArray(imagePaths)) return undefined;
  const pages = [...new Set(sent.pages.map(Number).filter(isPage))].sort((one, other) => one - other);
  if (pages.length === 0 || !arePicturesOf(imagePaths, pages)) return undefined;
  return {
    documentId,
    pages,
    imagePaths,
    pageTexts: recordsOf<PageText>(sent.pageTexts).map(({ page, text }) => ({
      page: Number(page),
      text: String(text ?? ''),
    })),
    typedNotes: recordsOf<TypedNote>(sent.typedNotes).map(({ slide, text }) => ({
      slide: Number(slide),
      text: String(text ?? ''),
    })),
    language: languageOf(sent.language),
  };
}
