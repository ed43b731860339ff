import { randomUUID } from 'node:crypto';
import type { DreloEvent, DreloSource } from '#contracts/drelo';
import type { Row } from '#contracts/tables';
import { TextIndex } from '../src/main/assistant/index.ts';
import { DreloStore } from '../src/main/drelo/index.ts';
import type { LocalDatabase } from '../src/main/local/database/index.ts';
import type { LocalFiles } from '../src/main/local/files.ts';
import type { PdfParser } from '../src/main/local/parser/index.ts';
import { bytesOf } from './pdfs/bytes-of.ts';

/** Stands for a PDF: the list of its pages' texts, which the parser below reads without a browser. */
export const pagesFile = (pages: string[]) => Buffer.from(JSON.stringify(pages));

export const pagesIn = (bytes: Uint8Array): string[] => JSON.parse(Buffer.from(bytes).toString());

const pagesParser = (): PdfParser => ({
  version: '1',
  async extractPdf(pdf, { withPageImages, overlays }) {
    const pages = pagesIn(await bytesOf(pdf));
    const picture = (text: string, index: number) =>
      `${text} + ${overlays?.[index]?.strokes.length ?? 0} strokes`;
    return {
      text: pages.map((text, index) => `\n[Page ${index + 1}]\n${text}\n`).join(''),
      pages: pages.length,
      pageImages: withPageImages ? pages.map(picture) : undefined,
    };
  },
  async withPdf(bytes, _signal, work) {
    const texts = pagesIn(bytes);
    const copyPages = async (pages: number[]) => pagesFile(pages.map((page) => texts[page - 1] ?? ''));
    return work({ pageCount: texts.length, copyPages });
  },
});

/** A library and an LMS store that a test fills by hand, with the courses of autumn 2026. */
export function openSources({ database, files }: { database: LocalDatabase; files: LocalFiles }) {
  const user_id = database.userId;
  const store = new DreloStore(database);
  const parser = pagesParser();
  const office = { readText: async (bytes: Uint8Array) => new TextDecoder().decode(bytes) };
  const textIndex = new TextIndex({ database, files, store, parser, office });
  const university = database.mutate('universities', { code: 'TEST', name_en: 'Test', name_ko: '시험' });
  const term = database.mutate('terms', { university_id: university.id, year: 2026, semester: 'fall' });

  function storeFile(bytes: Uint8Array): string {
    const path = `${user_id}/${randomUUID()}.pdf`;
    files.write('documents', path, bytes);
    return path;
  }

  return {
    parts: { database, files, store, parser, office, textIndex },
    semester: { kind: 'semester', term: '2026-fall' } as const,
    storeFile,
    /** Without `selected` it is one that the student added by hand. */
    addCourse(title: string, selected?: boolean): string {
      const { id } = database.mutate('courses', { user_id, term_id: term.id, title });
      if (selected !== undefined) {
        store.saveCourse({ id, remoteId: 1, title, term: '', selected, lastSyncedAt: null, error: null });
      }
      return id;
    },
    addLecture: (pages: string[], values: Partial<Row<'documents'>> = {}) =>
      database.mutate('documents', {
        user_id,
        title: 'Lecture',
        page_count: pages.length,
        storage_path: storeFile(pagesFile(pages)),
        ...values,
      }),
    addRecord(courseId: string, kind: DreloSource['kind'], values: Partial<DreloSource> = {}): DreloSource {
      const remoteId = String(store.sources().length + 1);
      const record = {
        ...{
          id: `${courseId}:${kind}:${remoteId}`,
          courseId,
          remoteId,
          kind,
          title: kind,
          url: '',
          text: '',
        },
        ...{
          updatedAt: '2026-10-01T00:00:00Z',
          dueAt: null,
          available: true,
          mime: '',
          versions: [],
          error: null,
        },
        ...values,
      };
      store.saveSources([record]);
      return record;
    },
    addEvent({ id: sourceId, courseId }: DreloSource, values: Partial<DreloEvent>): void {
      const event: DreloEvent = {
        ...{
          id: randomUUID(),
          courseId,
          sourceId,
          title: '',
          date: null,
          time: null,
          evidence: '',
          detail: '',
        },
        ...{ kind: 'assignment', status: 'confirmed', ...values },
      };
      store.replaceEvents(courseId, [...store.events().filter((one) => one.courseId === courseId), event]);
    },
  };
}

/** One version of an LMS file, which became these library documents. */
export const versionOf = (documents: { id: string }[], path = '') => ({
  hash: randomUUID(),
  path,
  documentIds: documents.map(({ id }) => id),
  downloadedAt: '2026-10-01T00:00:00Z',
});
