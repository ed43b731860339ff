import type { DreloCourse, DreloSource } from '#contracts/drelo';
import { type DreloClient, PROFILE, type RemoteItem, type RemoteRecord } from './client.ts';
import { describe, hasStatus, needsNewKey } from './errors.ts';
import type { CourseFiles } from './materials/index.ts';
import {
  attachedFileIds,
  fileAddress,
  firstText,
  recordsOf,
  type SourceKind,
  sourceIdOf,
  sourceOf,
} from './source.ts';
import type { DreloStore } from './store.ts';

const ANNOUNCEMENT_LIST = 'discussion_topics?only_announcements=true&per_page=100';
const MAX_FAILURE_LINES = 6;

// What the site answers where a teacher has closed something. Asking again won't mend it, so it's no failure.
const CLOSED = [401, 403, 404];

/** Called with what a pass has read. */
interface PassListeners {
  /** Gets the course as the site sent it, with its syllabus. */
  syllabus(record: RemoteRecord): Promise<void>;
  newAnnouncement(source: DreloSource, publishedAt: string): void;
}

/** One reading of one course. It fails only when it is cancelled or the token is refused. */
export class CoursePass {
  readonly #store: DreloStore;
  readonly #client: DreloClient;
  readonly #course: DreloCourse;
  readonly #signal: AbortSignal;
  readonly #listeners: PassListeners;
  readonly #path: string;
  readonly #failures: string[] = [];
  /** The ids of the sources that the site still has. */
  readonly #seen = new Set<string>();
  readonly #pagesRead = new Set<string>();
  readonly #attachedFileIds = new Set<string>();

  constructor(
    store: DreloStore,
    client: DreloClient,
    course: DreloCourse,
    signal: AbortSignal,
    listeners: PassListeners,
  ) {
    this.#store = store;
    this.#client = client;
    this.#course = course;
    this.#signal = signal;
    this.#listeners = listeners;
    this.#path = `/api/v1/courses/${course.remoteId}`;
  }

  async readEverything(courseFiles: CourseFiles): Promise<void> {
    await this.#attempt('Syllabus', () => this.#readSyllabus());
    await this.#readList('announcement', ANNOUNCEMENT_LIST);
    await this.#readList('assignment', 'assignments?include[]=submission&per_page=100');
    const pages = await this.#attemptIfOpen('page', () => this.#readPages());
    const files = await this.#attemptIfOpen('file', () => this.#list('files?per_page=100'));
    await this.#readList(
      'discussion',
      'discussion_topics?per_page=100',
      (topic) => !this.#isAnnouncement(topic),
    );
    const modules = await this.#attemptIfOpen('Modules', () => this.#readModules());
    // Not after a failure, nor in a course that is closed as a whole: the site would be asked hundreds of times.
    const isOpen = files !== undefined && Boolean(files || pages || modules);
    if (isOpen) this.#recheckKnownFiles();
    await this.#readFiles(files ?? [], courseFiles);

    // Pages may stand in a module alone, and files behind any link: only now is it known which are gone.
    if (pages && modules) this.#markGone('page');
    if (isOpen && this.#failures.length === 0) this.#markGone('file');
    this.#finish();
  }

  /** The quick look between two passes. Whether it found news. */
  async readAnnouncements(): Promise<boolean> {
    return this.#save('announcement', await this.#list(ANNOUNCEMENT_LIST));
  }

  async #readSyllabus(): Promise<void> {
    const record = await this.#client.json(`${this.#path}?include[]=syllabus_body`);
    const syllabus = this.#sourceOf('syllabus', record);
    for (const id of attachedFileIds(record)) this.#attachedFileIds.add(id);
    // The site dates a syllabus by the making of its course, but its "March 20" means the term's year.
    const { database } = this.#store;
    const term = database.find('terms', database.find('courses', this.#course.id)?.term_id ?? '');
    const newYear = term ? `${term.year}-01-01T00:00:00Z` : '';
    const isOlder = Date.parse(syllabus.updatedAt) < Date.parse(newYear);
    this.#store.saveSources([isOlder ? { ...syllabus, updatedAt: newYear } : syllabus]);
    await this.#listeners.syllabus(record);
  }

  async #readList(kind: SourceKind, path: string, belongs = (_: RemoteItem) => true): Promise<void> {
    await this.#attemptIfOpen(kind, async () => {
      this.#save(kind, (await this.#list(path)).filter(belongs));
      this.#markGone(kind);
    });
  }

  #isAnnouncement(topic: RemoteItem): boolean {
    const stored = this.#store.source(sourceIdOf(this.#course, 'announcement', topic));
    return topic.is_announcement === true || stored !== undefined;
  }

  async #readPages(): Promise<RemoteItem[]> {
    const pages = await this.#list('pages?per_page=100');
    for (const page of pages) {
      this.#seen.add(sourceIdOf(this.#course, 'page', page));
      await this.#attempt(firstText(page.title, 'page'), () => this.#readPage(firstText(page.url)));
    }
    return pages;
  }

  async #readPage(name: string): Promise<RemoteRecord> {
    const page = await this.#client.json(`${this.#path}/pages/${encodeURIComponent(name)}`);
    this.#save('page', [page]);
    this.#pagesRead.add(name);
    return page;
  }

  /** Whether every page in them could be read. */
  async #readModules(): Promise<boolean> {
    let isComplete = true;
    for (const module of await this.#list('modules?include[]=items&per_page=100')) {
      const embedded = recordsOf(module.items);
      const items =
        module.items_count === embedded.length
          ? embedded
          : await this.#list(`modules/${module.id}/items?per_page=100`);
      for (const { type, content_id: fileId, page_url: name } of items) {
        if (type === 'File' && typeof fileId === 'number') this.#attachedFileIds.add(String(fileId));
        if (type !== 'Page' || typeof name !== 'string' || this.#pagesRead.has(name)) continue;
        if (!(await this.#attempt('Module page', () => this.#readPage(name)))) isComplete = false;
      }
    }
    return isComplete;
  }

  /** A file that isn't listed needn't be gone: it may have been replaced, or its link stand in what is closed now. */
  #recheckKnownFiles(): void {
    for (const { kind, available, error, remoteId } of this.#store.sources(this.#course.id)) {
      // A locked file has an error, and may be replaced before it is open again.
      if (kind === 'file' && (available || error)) this.#attachedFileIds.add(remoteId);
    }
  }

  async #readFiles(listed: RemoteItem[], courseFiles: CourseFiles): Promise<void> {
    const files = new Map(listed.map((file) => [file.id, file]));
    for (const id of Array.from(this.#attachedFileIds, Number)) {
      if (files.has(id)) continue;
      const file = await this.#attemptIfOpen('Attachment', () => this.#readFile(id));
      if (!file) continue;
      if (file.id !== id) this.#moveToSuccessor(id, file);
      files.set(file.id, file);
    }
    const connection = { client: this.#client, signal: this.#signal };
    for (const file of files.values()) {
      const source = this.#sourceOf('file', file);
      await this.#attempt(source.title, () => courseFiles.update(source, file, connection));
    }
  }

  /** The file, or the one that has replaced it. */
  async #readFile(id: number): Promise<RemoteItem> {
    try {
      const file = await this.#client.json(fileAddress(this.#course, id));
      return { ...file, id: Number(file.id ?? id) };
    } catch (error) {
      // Only a 404 means that it is gone. After any other error it stays known, and the next pass asks again.
      if (!hasStatus(error, [404])) this.#seen.add(sourceIdOf(this.#course, 'file', { id }));
      throw error;
    }
  }

  /** What the student has of a replaced file becomes the earlier versions of its successor. */
  #moveToSuccessor(id: number, { id: successorId }: RemoteItem): void {
    const replaced = this.#store.source(sourceIdOf(this.#course, 'file', { id }));
    if (!replaced) return;
    const newId = sourceIdOf(this.#course, 'file', { id: successorId });
    const own = this.#store.source(newId);
    const replacedIds = [...(own?.replacedIds ?? []), ...(replaced.replacedIds ?? []), String(id)];
    this.#store.replaceFile(
      replaced,
      own?.versions.length
        ? {
            ...own,
            replacedIds,
            fileDate: replaced.fileDate ?? own.fileDate,
            versions: [...replaced.versions, ...own.versions],
          }
        : // Still with the old file's date, so that the successor is yet to be downloaded.
          { ...replaced, replacedIds, id: newId, remoteId: String(successorId) },
    );
  }

  #markGone(kind: SourceKind): void {
    const stored = this.#store.sources(this.#course.id);
    const gone = stored.filter((source) => source.kind === kind && !this.#seen.has(source.id));
    this.#store.saveSources(gone.map((source) => ({ ...source, available: false })));
  }

  #finish(): void {
    const course = this.#course;
    const error = this.#failures.slice(0, MAX_FAILURE_LINES).join('\n') || null;
    const lastSyncedAt = error ? course.lastSyncedAt : new Date().toISOString();
    this.#store.saveCourse({ ...course, lastSyncedAt, error, failure: undefined });
  }

  #list(path: string): Promise<RemoteItem[]> {
    return this.#client.list(`${this.#path}/${path}`);
  }

  #save(kind: SourceKind, items: RemoteRecord[]): boolean {
    for (const id of items.flatMap(attachedFileIds)) this.#attachedFileIds.add(id);
    const read = items.map((item) => ({ item, source: this.#sourceOf(kind, item) }));
    const news = read.filter(({ source }) => kind === 'announcement' && !this.#store.source(source.id));
    const hasChanged = this.#store.saveSources(read.map(({ source }) => source));
    for (const { item, source } of news) {
      if (source.available)
        this.#listeners.newAnnouncement(source, firstText(item.posted_at, item.created_at));
    }
    return hasChanged;
  }

  #sourceOf(kind: SourceKind, item: RemoteRecord): DreloSource {
    const id = sourceIdOf(this.#course, kind, item);
    this.#seen.add(id);
    const reading = { course: this.#course, origin: this.#client.origin, now: new Date() };
    return sourceOf(reading, kind, item, this.#store.source(id));
  }

  /** As `#attempt`, but what the teacher has closed is no failure: the result is then null. */
  #attemptIfOpen<Result>(subject: string, read: () => Promise<Result>): Promise<Result | null | undefined> {
    return this.#attempt(subject, async () => {
      try {
        return await read();
      } catch (error) {
        if (!hasStatus(error, CLOSED)) throw error;
        // A token that was revoked a moment ago gets a 401 too. The profile tells the two apart.
        if (hasStatus(error, [401])) await this.#client.json(PROFILE);
        return null;
      }
    });
  }

  /** A step that fails leaves a line for the student and no result, and the pass goes on. */
  async #attempt<Result>(subject: string, step: () => Promise<Result>) {
    try {
      return await step();
    } catch (error) {
      this.#signal.throwIfAborted();
      if (needsNewKey(error)) throw error;
      this.#failures.push(`${subject}: ${describe(error).error}`);
      return undefined;
    }
  }
}
