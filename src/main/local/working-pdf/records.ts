import * as z from 'zod/mini';
import { inkStampId, type MarksAnswer, type PdfRequest, type StoredMarks } from '#contracts/pdf';
import { EMPTY_PAGE_ANNOTATIONS, type PageAnnotations } from '#core/schemas/annotations';
import { hasMarks } from '#shared/marks';
import { storedJson } from '../checked.ts';
import { checkAnnotatedPage, type LocalDatabase } from '../database/index.ts';
import { digestJson } from '../digest.ts';
import { timeAfter } from '../time-after.ts';
import { isOutdated, marksToKeep, stampIdsOf } from './marks-to-keep.ts';
import { forgetRefused, refusedKey } from './refused-marks.ts';
import { ownSaveKey } from './source-stamp.ts';
import type { LeftStamp } from './stamps/adopt.ts';

export type MarksRequest = Omit<Extract<PdfRequest, { action: 'marks' }>, 'action'>;

export const revisionKey = (id: string) => `pdf-revision:${id}`;
const embeddedKey = (id: string, page: number) => `pdf-embedded:${id}:${page}`;
const writingKey = (id: string) => `pdf-writing:${id}`;
const notedKey = (id: string, page: number) => `pdf-noted:${id}:${page}`;
const stampsKey = (id: string, page: number) => `pdf-stamps:${id}:${page}`;
const missingKey = (id: string) => `pdf-missing:${id}`;

/** A save that the database knows of, while the file may still have the `revision` from before it. */
const writingSchema = z.object({ revision: z.string(), page: z.int() });
type Writing = z.infer<typeof writingSchema>;

/** By their ids, the stamps that the last save of a page has left in the file, and since when they have looked so. */
const stampsSchema = z.record(z.string(), z.object({ fingerprint: z.string(), savedAt: z.number() }));

/** What is left of a stamp that was removed. */
const noStamp = { fingerprint: 'none', savedAt: 0 };

/** The marks on a page that the latest notes were made from, with their time, and when others took their place. */
const notedSchema = z.object({ hash: z.string(), time: z.string(), until: z.string() });

const marksOf = ({ strokes, texts, highlights }: PageAnnotations) => ({
  strokes: JSON.stringify(strokes),
  texts: JSON.stringify(texts),
  highlights: JSON.stringify(highlights),
});
type MarksText = ReturnType<typeof marksOf>;
const hashOf = ({ strokes, texts, highlights }: MarksText) => digestJson([strokes, texts, highlights]);

const unmarked = { ...marksOf(EMPTY_PAGE_ANNOTATIONS), updated_at: new Date(0).toISOString() };

const forgetDocument = (id: string) => `
  DELETE FROM local_preferences
  WHERE key IN ('pdf-revision:' || ${id}, 'pdf-writing:' || ${id}, 'pdf-own-save:' || ${id}, 'pdf-missing:' || ${id})
  OR key GLOB 'pdf-embedded:' || ${id} || ':*' OR key GLOB 'pdf-stamps:' || ${id} || ':*'
  OR key GLOB 'pdf-noted:' || ${id} || ':*'`;

const atPage = 'WHERE document_id = @document_id AND page_no = @page_no';

// Stamping marks that were stored before isn't an edit: notes made from them must not turn out of date.
// Not through `mutate`, which would check and decode every point of the page's handwriting again.
const storePage = `
  INSERT INTO annotations (document_id, page_no, strokes, texts, highlights, updated_at)
  VALUES (@document_id, @page_no, @strokes, @texts, @highlights, @updated_at)
  ON CONFLICT (document_id, page_no) DO UPDATE
  SET (strokes, texts, highlights, updated_at) = (@strokes, @texts, @highlights, @updated_at)
  WHERE (strokes, texts, highlights) <> (@strokes, @texts, @highlights)`;

/** What the database knows of the stored PDFs: their marks, their revisions and which pages are stamped. */
export class PdfRecords {
  readonly #database: LocalDatabase;
  /** By document. Looked up once, since a save that reads all pages' stamps would be slow. */
  readonly #lastSaves = new Map<string, number>();

  constructor(database: LocalDatabase) {
    this.#database = database;
    // A trigger, since documents are deleted in several places. A revision left behind would make a new file with
    // the same id look changed by another app.
    database.db.exec(`
      CREATE TEMP TRIGGER IF NOT EXISTS forget_pdf AFTER DELETE ON documents BEGIN
        ${forgetDocument('old.id')};
        DELETE FROM local_preferences WHERE key GLOB 'refused-marks:' || old.id || ':*';
      END`);
  }

  /** Of the file as it was last written or adopted. */
  revision(id: string) {
    return this.#database.preference(revisionKey(id));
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
    const row = this.#database.statement(`SELECT strokes, texts, highlights FROM annotations ${atPage}`);
    const marks = row.get({ document_id: id, page_no: page }) as StoredMarks | undefined;
    if (!marks) return null;
    const hash = digestJson(marks);
    return hash === known ? { hash } : { hash, marks };
  }

  markedPages(id: string) {
    const rows = this.#database
      .statement('SELECT page_no FROM annotations WHERE document_id = ? ORDER BY page_no')
      .all(id);
    return rows.map(({ page_no }) => Number(page_no));
  }

  pages(id: string) {
    const markedPages = this.markedPages(id);
    const pagesToEmbed = markedPages.filter((page) => !this.#database.preference(embeddedKey(id, page)));
    return { markedPages, pagesToEmbed };
  }

  /** Records a save just before its file is put in place. Returns the function that takes it back. */
  beginSave(
    id: string,
    writing: Writing,
    saved: { revision: string; ownSave: string; stamps: Record<string, string> },
    annotations: PageAnnotations,
  ) {
    const database = this.#database;
    const place = { document_id: id, page_no: writing.page };
    checkAnnotatedPage({ ...place, ...annotations }, database);
    const preferences = new Map([
      [revisionKey(id), saved.revision],
      [ownSaveKey(id), saved.ownSave],
      [embeddedKey(id, writing.page), 'true'],
      [stampsKey(id, writing.page), JSON.stringify(this.#datedStamps(id, writing.page, saved.stamps))],
      [writingKey(id), JSON.stringify(writing)],
    ]);
    const earlierRow = database.statement(`SELECT * FROM annotations ${atPage}`).get(place);
    const marks = marksOf(annotations);
    const { time, noted } = this.#timeOfMarks(place, marks, (earlierRow ?? unmarked) as typeof unmarked);
    if (noted) preferences.set(notedKey(id, writing.page), JSON.stringify(noted));
    const earlier = [...preferences.keys(), refusedKey(id, writing.page)].map((key) => ({
      key,
      value: database.preference(key),
    }));

    database.durably(() => {
      database.statement(storePage).run({ ...place, ...marks, updated_at: time });
      for (const [key, value] of preferences) database.setPreference(key, value);
      forgetRefused(database, id, writing.page); // this save has them too
    });

    return () =>
      database.durably(() => {
        database.statement(`DELETE FROM annotations ${atPage}`).run(place);
        if (earlierRow) database.statement(storePage).run(earlierRow);
        for (const { key, value } of earlier) {
          if (value === undefined) database.deletePreference(key);
          else database.setPreference(key, value);
        }
      });
  }

  #stampsOn(id: string, page: number) {
    return storedJson(stampsSchema, this.#database.preference(stampsKey(id, page)));
  }

  #datedStamps(id: string, page: number, stamps: Record<string, string>): z.infer<typeof stampsSchema> {
    const earlier = this.#stampsOn(id, page) ?? {};
    // A program that had read the file before may bring back what the student has deleted.
    const deleted = Object.keys(earlier).map((stamp) => [stamp, noStamp]);
    const now = { savedAt: this.#timeOfSave(id) };
    const present = Object.entries(stamps).map(([stamp, fingerprint]) => {
      const before = earlier[stamp];
      return [stamp, before?.fingerprint === fingerprint ? before : { fingerprint, ...now }];
    });
    return Object.fromEntries([...deleted, ...present]);
  }

  /** Later than the document's earlier saves, also when a wrong clock has dated those in the future. */
  #timeOfSave(id: string): number {
    const time = Math.max(Date.now(), (this.#lastSaves.get(id) ?? this.#storedTimeOfSave(id)) + 1);
    this.#lastSaves.set(id, time);
    return time;
  }

  #storedTimeOfSave(id: string): number {
    const stamps = this.markedPages(id).flatMap((page) => Object.values(this.#stampsOn(id, page) ?? {}));
    return Math.max(0, ...stamps.map(({ savedAt }) => savedAt));
  }

  /** Later than the notes made from the document, unless these are the marks that they were made from. */
  #timeOfMarks(
    { document_id, page_no }: { document_id: string; page_no: number },
    marks: MarksText,
    earlier: typeof unmarked,
  ) {
    const notes = this.#database
      .statement('SELECT max(updated_at) AS latest FROM document_notes WHERE document_id = ?')
      .get(document_id);
    const latest = notes?.latest;
    const time = timeAfter(latest);
    if (typeof latest !== 'string') return { time };
    const key = notedKey(document_id, page_no);
    const noted =
      earlier.updated_at <= latest
        ? { hash: hashOf(earlier), time: earlier.updated_at, until: time }
        : storedJson(notedSchema, this.#database.preference(key));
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
        database.setPreference(revisionKey(id), fileRevision);
        database.deletePreference(embeddedKey(id, writing.page));
      }
      this.endSave(id);
    });
  }

  marksOn(id: string, page: number): PageAnnotations {
    const [row] = this.#database.rows('annotations', 'WHERE document_id = ? AND page_no = ?', [id, page]);
    const { strokes, texts, highlights } = (row ?? EMPTY_PAGE_ANNOTATIONS) as PageAnnotations;
    return { strokes, texts, highlights };
  }

  /** What the last saves have left in the file. `refused` are the marks that the student has had on some pages since. */
  leftStamps(id: string, refused = new Map<number, PageAnnotations>()): LeftStamp[] {
    return this.markedPages(id).flatMap((page) => {
      const record = this.#stampsOn(id, page);
      const isStamped = this.#database.preference(embeddedKey(id, page)) !== undefined;
      const marks = refused.get(page);
      if (!record && !marks && isStamped) return []; // saved by an earlier version of Mivex
      const stored = record && !marks ? EMPTY_PAGE_ANNOTATIONS : this.marksOn(id, page);
      // A page without ink is known to have none: a stamp there is from before that was erased.
      const stamps: Record<string, { fingerprint?: string; savedAt: number }> = record
        ? { [inkStampId(page)]: noStamp, ...record }
        : Object.fromEntries(stampIdsOf(page, stored).map((stamp) => [stamp, { savedAt: 0 }]));
      return Object.entries(stamps).map(([stamp, left]) => ({
        ...left,
        id: stamp,
        page,
        isOutdated: !isStamped || (marks !== undefined && isOutdated(stamp, page, stored, marks)),
      }));
    });
  }

  /** By page, what another program's version lacks. `takenOut` are the stamps that it no longer has. */
  marksToKeep(id: string, refused = new Map<number, PageAnnotations>(), takenOut: LeftStamp[] = []) {
    const kept = new Map<number, PageAnnotations>();
    for (const page of new Set([...this.markedPages(id), ...refused.keys()])) {
      const isStamped = this.#database.preference(embeddedKey(id, page)) !== undefined;
      const editable = takenOut.filter((stamp) => stamp.page === page).map((stamp) => stamp.id);
      if (isStamped && !refused.has(page) && !editable.length) continue;
      const stored = this.marksOn(id, page);
      const stamped = isStamped ? stored : EMPTY_PAGE_ANNOTATIONS;
      const marks = marksToKeep(page, refused.get(page) ?? stored, stamped, new Set(editable));
      if (hasMarks(marks)) kept.set(page, marks);
    }
    return kept;
  }

  /** Another app's version is the document now. Only `kept` can still be edited, and is yet to be stamped into it. */
  adopt(id: string, revision: string, pageCount: number, kept: Map<number, PageAnnotations>) {
    this.#database.durably(() => {
      // Marks beyond the recorded count are refused, so a page that was inserted there must be counted.
      this.#database
        .statement('UPDATE documents SET page_count = max(page_count, min(?, 100)) WHERE id = ?')
        .run(pageCount, id);
      for (const page of this.markedPages(id)) {
        if (!kept.has(page))
          this.#database
            .statement(`DELETE FROM annotations ${atPage}`)
            .run({ document_id: id, page_no: page });
        for (const key of [embeddedKey, stampsKey]) this.#database.deletePreference(key(id, page));
      }
      this.#database.setPreference(revisionKey(id), revision);
      this.putBack(id, kept);
    });
  }

  /** These marks are on their pages from now on, and are yet to be stamped into the file. */
  putBack(id: string, pages: Map<number, PageAnnotations>) {
    this.#database.durably(() => {
      for (const [page, annotations] of pages) {
        const place = { document_id: id, page_no: page };
        const stored = this.#database.statement(`SELECT * FROM annotations ${atPage}`).get(place);
        const marks = marksOf(annotations);
        const { time } = this.#timeOfMarks(place, marks, (stored ?? unmarked) as typeof unmarked);
        this.#database.statement(storePage).run({ ...place, ...marks, updated_at: time });
        this.#database.deletePreference(embeddedKey(id, page));
      }
    });
  }

  /** Keeps the marks, as if they had never been written into a file. */
  forgetFile(id: string) {
    this.#database.durably(() => this.#database.statement(forgetDocument('@id')).run({ id }));
  }
}
