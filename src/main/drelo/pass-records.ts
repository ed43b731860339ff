import * as z from 'zod/mini';
import type { DreloCourse, DreloSource } from '#contracts/drelo';
import { storedJson } from '../local/checked.ts';
import type { LocalDatabase } from '../local/database/index.ts';
import type { Attempts } from './attempts.ts';
import type { DreloClient, RemoteItem, RemoteRecord } from './client.ts';
import type { CourseFiles } from './materials/index.ts';
import { expectNews } from './news.ts';
import {
  attachedFiles,
  bodyOf,
  firstText,
  linkedPages,
  picturedFileIds,
  type Site,
  type SourceKind,
  sourceIdOf,
  sourceOf,
} from './source.ts';
import type { DreloStore } from './store.ts';

/** What the parts of a pass over one course work with. */
export interface PassParts {
  store: DreloStore;
  client: DreloClient;
  course: DreloCourse;
  records: PassRecords;
  attempts: Attempts;
  courseFiles: CourseFiles;
  memory: PassMemory;
}

/** What a pass leaves to the next one over the same course. */
const passMemorySchema = z.object({
  /** How many came before. */
  turn: z.number(),
  /** The ids of files that a text links to, though the site doesn't give them, or only under another id. */
  deadLinks: z.array(z.string()),
  /** Likewise the names of pages, where their list is hidden. */
  deadPages: z._default(z.array(z.string()), []),
  /** In which turn each thing was last asked for that no list dates. */
  asked: z._default(z.record(z.string(), z.number()), {}),
  /** How many requests the last pass made for anything else. */
  requests: z.optional(z.number()),
});

export type PassMemory = z.infer<typeof passMemorySchema>;

const memoryKey = (courseId: string) => `drelo-pass:${courseId}`;

export const readPassMemory = (database: LocalDatabase, courseId: string): PassMemory =>
  storedJson(passMemorySchema, database.preference(memoryKey(courseId))) ??
  passMemorySchema.parse({ turn: 0, deadLinks: [] });

export const savePassMemory = (database: LocalDatabase, courseId: string, memory: PassMemory): void =>
  database.setPreference(memoryKey(courseId), JSON.stringify(memory));

type Announced = (source: DreloSource, publishedAt: string) => void;

/** What a pass over one course finds becomes records, and they tell it which files there are besides. */
export class PassRecords {
  /** The files that a text or a module leads to, or that an earlier pass has found. */
  readonly linkedFileIds = new Set<string>();
  /** By a file's id: from where the site lets it be opened, as a link says. */
  readonly locations = new Map<string, string>();
  /** The files that a text shows as pictures. */
  readonly picturedFileIds = new Set<string>();
  /** The pages that a text leads to, by their names in the address. */
  readonly linkedPages = new Set<string>();
  readonly #store: DreloStore;
  readonly #course: DreloCourse;
  readonly #site: Site;
  readonly #announced: Announced;
  /** The ids of the sources that the site still has. */
  readonly #seen = new Set<string>();

  constructor(store: DreloStore, course: DreloCourse, site: Site, announced: Announced) {
    this.#store = store;
    this.#course = course;
    this.#site = site;
    this.#announced = announced;
  }

  sourceOf(kind: SourceKind, item: RemoteRecord): DreloSource {
    const id = sourceIdOf(this.#course, kind, item);
    this.#seen.add(id);
    const { origin, names } = this.#site;
    const reading = { course: this.#course, origin, names, now: new Date() };
    return sourceOf(reading, kind, item, this.#store.source(id));
  }

  save(kind: SourceKind, items: RemoteRecord[]): boolean {
    const read = items.map((item) => ({ item, source: this.sourceOf(kind, item) }));
    for (const { item, source } of read) this.noteLinks(item, source);
    const news = read.filter(({ source }) => kind === 'announcement' && !this.#store.source(source.id));
    const hasChanged = this.#store.database.transaction(() => {
      if (news.length > 0) expectNews(this.#store.database, this.#course.id);
      return this.#store.saveSources(read.map(({ source }) => source));
    });
    // The site lists the newest first. Told last, it is on top of the desktop's list, where some keep only a few.
    for (const { item, source } of news.reverse()) {
      if (source.available) this.#announced(source, firstText(item.posted_at, item.created_at));
    }
    return hasChanged;
  }

  /** Of what the site didn't send again, the record knows them. */
  noteLinks(sent: RemoteRecord, { text, linkedFileIds = [], attachmentFileIds = [] }: DreloSource): void {
    this.noteText(bodyOf(sent) === undefined ? { ...sent, body: text } : sent);
    for (const id of [...linkedFileIds, ...attachmentFileIds]) this.linkedFileIds.add(id);
  }

  noteText(item: RemoteRecord): void {
    for (const { id, location } of attachedFiles(item, this.#site)) {
      this.linkedFileIds.add(id);
      if (location) this.locations.set(id, location);
    }
    for (const id of picturedFileIds(item, this.#site)) this.picturedFileIds.add(id);
    for (const name of linkedPages(item, this.#site, this.#course)) this.linkedPages.add(name);
  }

  /** It is still there, though nothing new was read of it. */
  keep(sourceId: string): void {
    this.#seen.add(sourceId);
  }

  markGone(kind: SourceKind): void {
    const stored = this.#store.sources(this.#course.id);
    const gone = stored.filter((source) => source.kind === kind && !this.#seen.has(source.id));
    this.#store.saveSources(gone.map((source) => ({ ...source, available: false })));
  }

  /** A discussion that has been stored as an announcement stays one. */
  isAnnouncement(topic: RemoteItem): boolean {
    const stored = this.#store.source(sourceIdOf(this.#course, 'announcement', topic));
    return topic.is_announcement === true || stored !== undefined;
  }
}
