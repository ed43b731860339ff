// What a course's file is: guessed from its title, unless the student has said.

import {
  type DreloSource,
  documentIdsOf,
  type MaterialCategories,
  type MaterialCategory,
  materialCategorySchema,
} from '#contracts/drelo';
import { Failure } from '#contracts/failures';
import type { Row } from '#contracts/tables';
import type { LocalDatabase } from '../database/index.ts';

/** The first that fits wins: "Lecture 5 quiz" is an exam. */
const categoryWords: [MaterialCategory, RegExp][] = [
  ['exam', /\b(?:midterm|exam(?:ination)?s?|quiz(?:zes)?|past\s+paper)\b|중간고사|기말고사|기출|시험|퀴즈/],
  ['assignment', /\b(?:homework|assignment|problem\s*set|hw|pset)(?:\b|\d)|과제|숙제/],
  ['lecture', /\b(?:lectures?|slides?|lec|week)(?:\b|\d)|강의|수업자료/],
];

export function automaticMaterialCategory(title: string, isAssignmentAttachment = false): MaterialCategory {
  const words = title
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[_–—-]+/g, ' ');
  const [category] = categoryWords.find(([, pattern]) => pattern.test(words)) ?? [];
  return category ?? (isAssignmentAttachment ? 'assignment' : 'other');
}

const sourceKey = (source: DreloSource) => `material-category:source:${source.id}`;

/** Looks up the categories of documents and LMS files. Make a new one when `sources` change. */
export function categoryReader(database: LocalDatabase, sources: DreloSource[]) {
  const byDocument = new Map(sources.flatMap((source) => documentIdsOf(source).map((id) => [id, source])));
  const attachments = new Set(
    sources.flatMap(({ courseId, attachmentFileIds = [] }) =>
      attachmentFileIds.map((id) => `${courseId}:${id}`),
    ),
  );

  function read(key: string, title: string, source?: DreloSource): MaterialCategories[string] {
    // A link in an assignment goes on naming a file that has been replaced.
    const remoteIds = source ? [source.remoteId, ...(source.replacedIds ?? [])] : [];
    const isAttachment = remoteIds.some((id) => attachments.has(`${source?.courseId}:${id}`));
    const automatic = automaticMaterialCategory(title, isAttachment);
    const manual = materialCategorySchema.safeParse(database.preference(key)).data;
    return { category: manual ?? automatic, automatic, manual: manual !== undefined };
  }

  /** All documents of one LMS file share the student's choice. */
  function keyOf(documentId: string): string {
    const source = byDocument.get(documentId);
    return source ? sourceKey(source) : `material-category:document:${documentId}`;
  }

  return {
    keyOf,
    sourceOf: (documentId: string) => byDocument.get(documentId),
    ofSource: (source: DreloSource) => read(sourceKey(source), source.title, source),
    ofDocument({ id, title }: Pick<Row<'documents'>, 'id' | 'title'>) {
      const source = byDocument.get(id);
      return read(keyOf(id), `${title} ${source?.title ?? ''}`, source);
    },
  };
}

/** Of the listed documents, or of all. */
export function materialCategories(
  database: LocalDatabase,
  sources: DreloSource[],
  documentIds?: string[],
): MaterialCategories {
  const { ofDocument } = categoryReader(database, sources);
  const listed = documentIds && new Set(documentIds);
  const documents = database.rows('documents').filter(({ id }) => !listed || listed.has(id));
  return Object.fromEntries(documents.map((document) => [document.id, ofDocument(document)]));
}

/** `null` returns to the guessed category. This decides where later files go, and moves no document. */
export function setMaterialCategory(
  database: LocalDatabase,
  sources: DreloSource[],
  { documentId, category }: { documentId: string; category: MaterialCategory | null },
): MaterialCategories {
  if (!database.find('documents', documentId)) throw new Failure('fileGone');
  database.setPreference(categoryReader(database, sources).keyOf(documentId), category ?? '');
  return materialCategories(database, sources);
}

/** Copies the student's choice to the file that has replaced this one, unless that has a choice of its own. */
export function passOnMaterialCategory(database: LocalDatabase, from: DreloSource, to: DreloSource): void {
  const category = database.preference(sourceKey(from));
  if (category && !database.preference(sourceKey(to))) database.setPreference(sourceKey(to), category);
}
