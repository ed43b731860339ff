import * as z from 'zod/mini';
import type { MarksAnswer, PdfRequest, StoredMarks } from '#contracts/pdf';
import type { PageAnnotations } from '#core/schemas/annotations';
import { storedJson } from '../checked.ts';
import { checkAnnotatedPage, type LocalDatabase } from '../database/index.ts';
import { digestJson } from '../digest.ts';
import { timeAfter } from '../time-after.ts';
import { KnownPages, ownRevisionKey, revisionKey, saveKey } from './known-pages.ts';
import {
  forgetEmbedded,
  isEmbedded,
  marksOf,
  marksText,
  noMarks,
  type PageRecord,
  readMarks,
  readPage,
  type StampedPage,
  writePage,
} from './page-records.ts';
import { ownSaveKey } from './source-stamp.ts';
import { isOutdated } from './stamped-marks.ts';

export type MarksRequest = Omit<Extract<PdfRequest, { action: 'marks' }>, 'action'>;

const writingKey = (id: string) => `pdf-writing:${id}`;
const missingKey = (id: string) => `pdf-missing:${id}`;

/** A save that the database knows of, while the file may still have the `revision` from before it. */
const writingSchema = z.object({ revision: z.string(), page: z.int() });
type Writing = z.infer<typeof writingSchema>;

interface SavedFile {
  revision: string;
  ownSave: string;
  stamped: StampedPage;
}

const hashOf = ({ strokes, texts, highlights }: StoredMarks) => digestJson([strokes, texts, highlights]);

/** What the database knows of the stored PDFs: their marks, their revisions and which pages are stamped. */
export class PdfRecords {
  readonly pages: KnownPages;
  readonly #database: LocalDatabase;

  constructor(database: LocalDatabase) {
    this.#database = database;
    this.pages = new KnownPages(database);
    // A trigger, since documents are deleted in several places. A revision left behind would make a new file with
    // the same id look changed by another app.
    database.db.exec(`
      CREATE TEMP TRIGGER IF NOT EXISTS forget_pdf AFTER DELETE ON documents BEGIN
        DELETE FROM local_preferences
        WHERE key GLOB 'pdf-*:' || old.id || '*' OR key GLOB 'refused-marks:' || old.id || ':*';
      END`);
  }

  /** The document's file wasn't there when it was needed, and may come back as another copy. */
  noteMissing(id: string) {
    this.#database.setPreference(missingKey(id), 'true');
  }

  wasMissing(id: string) {
    return this.#database.preference(missingKey(id)) !== undefined;
  }

  noteFound(id: string) {
    this.#database.deletePreference(missingKey(id));
  }

  annotations(id: string) {
    return this.#database.rows('annotations', 'WHERE document_id = ? ORDER BY page_no', [id]);
  }

  marks({ id, page, known }: MarksRequest): MarksAnswer | null {
    const row = readMarks(this.#database, id, page);
    if (!row) return null;
    const { strokes, texts, highlights } = row;
    const marks = { strokes, texts, highlights };
    const hash = digestJson(marks);
    return hash === known ? { hash } : { hash, marks };
  }

  marksOn(id: string, page: number): PageAnnotations {
    return marksOf(readMarks(this.#database, id, page) ?? noMarks);
  }

  markedPages(id: string) {
    const markedPages = this.pages.marked(id);
    const pagesToEmbed = markedPages.filter((page) => !isEmbedded(this.#database, id, page));
    return { markedPages, pagesToEmbed };
  }

  /** Records a save just before its file is put in place. Returns the function that takes it back. */
  beginSave(id: string, writing: Writing, saved: SavedFile, annotations: PageAnnotations) {
    const database = this.#database;
    const { page } = writing;
    const earlier = readPage(database, id, page);
    const keys = [revisionKey, ownRevisionKey, ownSaveKey, writingKey, saveKey].map((keyOf) => keyOf(id));
    const before = keys.map((key) => [key, database.preference(key)] as const);
    const record = this.#recordOf(id, page, annotations, earlier);

    database.durablyWithPdf(() => {
      writePage(database, id, page, { ...record, isEmbedded: true, stamped: saved.stamped });
      this.pages.noteSave(id, saved.stamped.save);
      this.pages.noteRevision(id, saved.revision);
      database.setPreference(ownSaveKey(id), saved.ownSave);
      database.setPreference(writingKey(id), JSON.stringify(writing));
    });

    return () =>
      database.durablyWithPdf(() => {
        writePage(database, id, page); // a row that is there keeps its time
        if (earlier) writePage(database, id, page, earlier);
        for (const [key, value] of before) {
          if (value === undefined) database.deletePreference(key);
          else database.setPreference(key, value);
        }
      });
  }

  /** What can't be saved into the file now is stamped into it later. */
  keepMarks(id: string, page: number, annotations: PageAnnotations) {
    const database = this.#database;
    const earlier = readPage(database, id, page);
    const record = this.#recordOf(id, page, annotations, earlier);
    const before = this.marksOn(id, page);
    const { outdated = [], ...last } = earlier?.stamped ?? { save: 0, stamps: {} };
    const changed = Object.keys(last.stamps).filter((stamp) => isOutdated(stamp, before, annotations));
    const stamped = earlier?.stamped && { ...last, outdated: [...new Set([...outdated, ...changed])] };
    database.durablyWithPdf(() => writePage(database, id, page, { ...record, isEmbedded: false, stamped }));
  }

  #recordOf(id: string, page: number, annotations: PageAnnotations, earlier?: PageRecord): PageRecord {
    checkAnnotatedPage({ document_id: id, page_no: page, ...annotations }, this.#database);
    const marks = marksText(annotations);
    const { time, noted } = this.#timeOfMarks(id, marks, earlier);
    return { row: { ...marks, updated_at: time }, isEmbedded: false, noted };
  }

  /** Later than the notes made from the document, unless these are the marks that they were made from. */
  #timeOfMarks(id: string, marks: StoredMarks, earlier?: PageRecord) {
    const notes = this.#database
      .statement('SELECT max(updated_at) AS latest FROM document_notes WHERE document_id = ?')
      .get(id);
    const latest = notes?.latest;
    const time = timeAfter(latest);
    if (typeof latest !== 'string') return { time };
    const { row = noMarks } = earlier ?? {};
    const noted =
      row.updated_at <= latest ? { hash: hashOf(row), time: row.updated_at, until: time } : earlier?.noted;
    const isNoted = noted && latest <= noted.until && noted.hash === hashOf(marks);
    return { time: isNoted ? noted.time : time, noted };
  }

  endSave(id: string) {
    this.#database.deletePreference(writingKey(id));
  }

  documentsBeingSaved() {
    const rows = this.#database
      .statement('SELECT key FROM local_preferences WHERE key GLOB ?')
      .all(writingKey('*'));
    return rows.map(({ key }) => String(key).slice(writingKey('').length));
  }

  isBeingSaved(id: string) {
    return this.#database.preference(writingKey(id)) !== undefined;
  }

  /** Ends a save that was cut off. If the file wasn't replaced, the marks stay and are stamped again at the next opening. */
  settleSave(id: string, fileRevision: string) {
    const database = this.#database;
    const writing = storedJson(writingSchema, database.preference(writingKey(id)));
    database.transaction(() => {
      if (writing?.revision === fileRevision) {
        this.pages.noteUnreplaced(id, fileRevision);
        forgetEmbedded(database, id, writing.page);
      }
      this.endSave(id);
    });
  }
}
