import { randomUUID } from 'node:crypto';
import * as z from 'zod/mini';
import {
  type DreloCourse,
  type DreloEvent,
  type DreloSource,
  documentIdsOf,
  isArchived,
} from '#contracts/drelo';
import { Failure } from '#contracts/failures';
import { storedJson } from '../local/checked.ts';
import type { LocalDatabase } from '../local/database/index.ts';
import { passOnMaterialCategory } from '../local/filing/index.ts';
import { deadlineKey } from './dates/deadlines.ts';
import { isSyllabusFile } from './dates/extract.ts';
import { keepRemovedCourses } from './removed-courses.ts';

const HISTORY_LENGTH = 20;

const TABLES = `
  CREATE TABLE IF NOT EXISTS drelo_courses (id TEXT PRIMARY KEY, data TEXT NOT NULL);
  CREATE TABLE IF NOT EXISTS drelo_sources (id TEXT PRIMARY KEY, course_id TEXT NOT NULL, data TEXT NOT NULL);
  CREATE INDEX IF NOT EXISTS drelo_sources_course ON drelo_sources (course_id);
  CREATE TABLE IF NOT EXISTS drelo_history (
    id TEXT PRIMARY KEY, source_id TEXT NOT NULL, saved_at TEXT NOT NULL, data TEXT NOT NULL);
  CREATE INDEX IF NOT EXISTS drelo_history_source ON drelo_history (source_id);
  CREATE TABLE IF NOT EXISTS drelo_events (id TEXT PRIMARY KEY, course_id TEXT NOT NULL, data TEXT NOT NULL);
  CREATE TABLE IF NOT EXISTS drelo_event_completion (id TEXT PRIMARY KEY, completed_at TEXT NOT NULL);`;

/** All that Mivex has learnt from the LMS. The sources that it hands out are shared: copy before changing one. */
export class DreloStore {
  readonly database: LocalDatabase;
  /** By id, renewed on write: parsing them all for each question would stall the host. */
  readonly #sources: Map<string, DreloSource>;

  constructor(database: LocalDatabase) {
    this.database = database;
    database.transaction(() => {
      database.db.exec(TABLES);
      keepRemovedCourses(database);
    });
    const sources = this.#records<DreloSource>('SELECT data FROM drelo_sources ORDER BY rowid');
    this.#sources = new Map(sources.map((source) => [source.id, source]));
    this.forgetDeletedTexts();
  }

  courses(): DreloCourse[] {
    return this.#records('SELECT data FROM drelo_courses ORDER BY rowid');
  }

  /** All courses of the library but the archived ones. */
  activeCourseIds(): string[] {
    const siteCourses = this.courses();
    const ids = this.database.rows('courses').map(({ id }) => id);
    return ids.filter((id) => !isArchived(siteCourses, id));
  }

  saveCourse(course: DreloCourse): void {
    const upsert = 'INSERT INTO drelo_courses VALUES (?,?) ON CONFLICT(id) DO UPDATE SET data=excluded.data';
    this.#run(upsert, course.id, JSON.stringify(course));
  }

  source(id: string): DreloSource | undefined {
    return this.#sources.get(id);
  }

  /** For an id that was kept elsewhere, such as an answer's: its file may have been replaced since. */
  currentSource(id: string): DreloSource | undefined {
    const isReplacedBy = ({ courseId, replacedIds }: DreloSource) =>
      replacedIds?.some((old) => `${courseId}:file:${old}` === id);
    return this.source(id) ?? this.sources().find(isReplacedBy);
  }

  sources(courseId?: string): DreloSource[] {
    return [...this.#sources.values()].filter((source) => !courseId || source.courseId === courseId);
  }

  /** Of everything but files. */
  sourceTitles(courseIds: readonly string[]): Pick<DreloSource, 'id' | 'courseId' | 'kind' | 'title'>[] {
    return this.sources()
      .filter(({ courseId, kind }) => kind !== 'file' && courseIds.includes(courseId))
      .map(({ id, courseId, kind, title }) => ({ id, courseId, kind, title }));
  }

  /** Whether any of them was new or had changed. */
  saveSources(sources: DreloSource[]): boolean {
    const changes = this.database.transaction(() => sources.map((source) => this.#saveSource(source)));
    return changes.includes(true);
  }

  /** In one transaction, so that the earlier versions always belong to exactly one of the two files. */
  replaceFile(replaced: DreloSource, successor: DreloSource): void {
    this.database.transaction(() => {
      this.forget(replaced);
      this.#saveSource(successor);
      passOnMaterialCategory(this.database, replaced, successor);
    });
  }

  forget(source: DreloSource): void {
    this.database.transaction(() => {
      this.#addToHistory(source);
      this.#run('DELETE FROM drelo_sources WHERE id=?', source.id);
      this.#sources.delete(source.id);
      this.database.onRollback(() => this.#sources.set(source.id, source));
    });
  }

  /** The words of a file go with its documents. A syllabus keeps them: the course's dates are read there. */
  forgetDeletedTexts(): void {
    const rows = this.database.statement('SELECT id FROM documents').all();
    const stored = new Set(rows.map(({ id }) => id));
    const isDeleted = (id: string) => !stored.has(id);
    const deleted = this.sources().filter((source) => documentIdsOf(source).some(isDeleted));
    if (!deleted.length) return;
    this.database.transaction(() => {
      const newest = ({ versions }: DreloSource) => versions.at(-1)?.documentIds ?? [];
      for (const source of deleted) {
        if (source.text && newest(source).every(isDeleted) && !isSyllabusFile(source))
          this.#write({ ...source, text: '' });
      }
      this.#run(
        `UPDATE drelo_history SET data = json_remove(data, '$.text')
         WHERE source_id IN (SELECT value FROM json_each(?)) AND iif(json_valid(data), data ->> 'text', '') <> ''`,
        JSON.stringify(deleted.map(({ id }) => id)),
      );
    });
  }

  events(): DreloEvent[] {
    const rows = this.database.db
      .prepare<[], [string, string]>('SELECT id, completed_at FROM drelo_event_completion')
      .raw();
    const completions = new Map(rows.all());
    return this.#records<DreloEvent>('SELECT data FROM drelo_events ORDER BY rowid').map((event) => ({
      ...event,
      completedAt: completions.get(this.#completionKey(event)) ?? null,
    }));
  }

  replaceEvents(courseId: string, events: DreloEvent[]): void {
    this.database.transaction(() => {
      this.#run('DELETE FROM drelo_events WHERE course_id=?', courseId);
      for (const event of events) {
        this.#run('INSERT INTO drelo_events VALUES (?,?,?)', event.id, courseId, JSON.stringify(event));
      }
    });
  }

  setEventCompleted(eventId: string, completed: boolean): void {
    const event = this.events().find(({ id }) => id === eventId);
    if (!event || (completed && event.status === 'cancelled')) {
      throw new Failure('eventGone');
    }
    const key = this.#completionKey(event);
    this.database.durably(() => {
      if (completed) {
        const insert = 'INSERT INTO drelo_event_completion VALUES (?,?) ON CONFLICT(id) DO NOTHING';
        this.#run(insert, key, new Date().toISOString());
      } else {
        this.#run('DELETE FROM drelo_event_completion WHERE id=?', key);
      }
    });
  }

  #completionKey(event: DreloEvent): string {
    return deadlineKey(event, (id) => this.source(id));
  }

  #saveSource(source: DreloSource): boolean {
    const stored = this.#sources.get(source.id);
    const data = JSON.stringify(source);
    if (stored && JSON.stringify(stored) === data) return false;
    this.#write(source, data);
    if (stored && contentOf(stored) === contentOf(source)) return false;
    if (stored) this.#addToHistory(stored);
    if (source.fileDate && source.fileDate !== stored?.fileDate) {
      const documentIds = JSON.stringify(documentIdsOf(source));
      const redate = 'UPDATE documents SET created_at=? WHERE id IN (SELECT value FROM json_each(?))';
      this.#run(redate, source.fileDate, documentIds);
    }
    return true;
  }

  #write(source: DreloSource, data = JSON.stringify(source)): void {
    const stored = this.#sources.get(source.id);
    const upsert =
      'INSERT INTO drelo_sources VALUES (?,?,?) ON CONFLICT(id) DO UPDATE SET data=excluded.data';
    this.#run(upsert, source.id, source.courseId, data);
    this.#sources.set(source.id, source);
    this.database.onRollback(() => {
      if (stored) this.#sources.set(source.id, stored);
      else this.#sources.delete(source.id);
    });
  }

  #addToHistory(source: DreloSource): void {
    const row = [randomUUID(), source.id, new Date().toISOString(), JSON.stringify(source)];
    this.#run('INSERT INTO drelo_history VALUES (?,?,?,?)', ...row);
    this.#run(
      `DELETE FROM drelo_history WHERE rowid IN (
         SELECT rowid FROM drelo_history WHERE source_id=? ORDER BY rowid DESC LIMIT -1 OFFSET ${HISTORY_LENGTH})`,
      source.id,
    );
  }

  #records<Stored>(query: string): Stored[] {
    const texts = this.database.db.prepare<[], string>(query).pluck().all();
    // A damaged record is left out; the next pass reads it from the site again.
    return texts.flatMap((text) => storedJson(z.custom<Stored>(), text) ?? []);
  }

  #run(statement: string, ...values: string[]): void {
    this.database.statement(statement).run(...values);
  }
}

/** Every pass renews the time at which a submission was checked; that alone is no change. */
const contentOf = (source: DreloSource) =>
  JSON.stringify({ ...source, submission: { ...source.submission, checkedAt: null } });
