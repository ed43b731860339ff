import { type DreloCourse, type DreloSource, isStudyable, mayBeMended } from '#contracts/drelo';
import { explainPart, type FailedPart, Failure, toStored } from '#contracts/failures';
import { type DreloClient, PROFILE, type RemoteItem, type RemoteRecord } from './client.ts';
import { describe, hasStatus, needsNewKey } from './errors.ts';
import type { CourseFiles } from './materials/index.ts';
import { CLOSED, inTurn, readFile, readPage } from './remote-items.ts';
import {
  attachedFileIds,
  firstText,
  picturedFileIds,
  recordOf,
  recordsOf,
  type SourceKind,
  sourceIdOf,
  sourceOf,
} from './source.ts';
import type { DreloStore } from './store.ts';

const ANNOUNCEMENT_LIST = 'discussion_topics?only_announcements=true&per_page=100';
const MODULE_LIST = 'modules?include[]=items&include[]=content_details&per_page=100';
const MAX_FAILURE_LINES = 6;

type Subject = Pick<FailedPart, 'area' | 'title'>;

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
  readonly #failures: FailedPart[] = [];
  /** The ids of the sources that the site still has. */
  readonly #seen = new Set<string>();
  readonly #attachedFileIds = new Set<string>();
  readonly #picturedFileIds = new Set<string>();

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
    await this.#attempt({ area: 'syllabus' }, () => this.#readSyllabus());
    await this.#readList('announcement', ANNOUNCEMENT_LIST);
    await this.#readList('assignment', 'assignments?include[]=submission&per_page=100');
    const pages = await this.#attemptIfOpen({ area: 'page' }, () => this.#readPages());
    const files = await this.#attemptIfOpen({ area: 'file' }, () => this.#list('file', 'files?per_page=100'));
    await this.#readList(
      'discussion',
      'discussion_topics?per_page=100',
      (topic) => !this.#isAnnouncement(topic),
    );
    const modules = await this.#attemptIfOpen({ area: 'modules' }, () => this.#readModules(pages ?? []));
    // Not after a failure, nor in a course that is closed as a whole: the site would be asked hundreds of times.
    const isOpen = files !== undefined && Boolean(files || pages || modules);
    if (isOpen) this.#recheckKnownFiles(files ?? []);
    await this.#readFiles(files ?? [], courseFiles);

    // Pages may stand in a module alone, and files behind any link: only now is it known which are gone.
    if (pages && modules) this.#markGone('page');
    if (isOpen && !this.#failures.some(mayBeMended)) this.#markGone('file');
    this.#finish();
  }

  /** The quick look between two passes. Whether it found news. */
  async readAnnouncements(): Promise<boolean> {
    return this.#save('announcement', await this.#list('announcement', ANNOUNCEMENT_LIST));
  }

  async #readSyllabus(): Promise<void> {
    const record = await this.#client.json(`${this.#path}?include[]=syllabus_body`);
    const syllabus = this.#sourceOf('syllabus', record);
    this.#noteFiles(record, syllabus);
    // The site dates a syllabus by the making of its course, but its "March 20" means the term's year.
    const { database } = this.#store;
    const term = database.find('terms', database.find('courses', this.#course.id)?.term_id ?? '');
    const newYear = term ? `${term.year}-01-01T00:00:00Z` : '';
    const isOlder = Date.parse(syllabus.updatedAt) < Date.parse(newYear);
    this.#store.saveSources([isOlder ? { ...syllabus, updatedAt: newYear } : syllabus]);
    await this.#listeners.syllabus(record);
  }

  async #readList(kind: SourceKind, path: string, belongs = (_: RemoteItem) => true): Promise<void> {
    await this.#attemptIfOpen({ area: kind }, async () => {
      this.#save(kind, (await this.#list(kind, path)).filter(belongs));
      this.#markGone(kind);
    });
  }

  #isAnnouncement(topic: RemoteItem): boolean {
    const stored = this.#store.source(sourceIdOf(this.#course, 'announcement', topic));
    return topic.is_announcement === true || stored !== undefined;
  }

  async #readPages(): Promise<RemoteItem[]> {
    const pages = await this.#list('page', 'pages?per_page=100');
    for (const page of pages) {
      this.#seen.add(sourceIdOf(this.#course, 'page', page));
      await this.#attempt({ area: 'page', title: firstText(page.title) }, () => this.#updatePage(page));
    }
    return pages;
  }

  /** The list says which pages are locked, and when each was changed: few need to be read. */
  async #updatePage(listed: RemoteItem): Promise<void> {
    const stored = this.#store.source(sourceIdOf(this.#course, 'page', listed));
    const isKnown = stored?.linkedFileIds && stored.updatedAt === listed.updated_at;
    const page =
      isKnown || listed.locked_for_user === true
        ? listed
        : { ...(await this.#readPage(firstText(listed.url), true)), ...listed };
    this.#save('page', [page]);
  }

  #readPage(name: string, isNews: boolean): Promise<RemoteRecord> {
    return readPage(this.#client, this.#path, name, isNews);
  }

  /** Whether every page in them could be read. */
  async #readModules(listedPages: RemoteItem[]): Promise<boolean> {
    const unlisted = new Map<string, RemoteRecord>();
    // By title too: a module may still name a page that has moved by its former address.
    const listed = new Set(listedPages.flatMap(({ url, title }) => [url, title]));
    for (const module of await this.#list('modules', MODULE_LIST)) {
      const embedded = recordsOf(module.items);
      const items =
        module.items_count === embedded.length
          ? embedded
          : await this.#list('modules', `modules/${module.id}/items?include[]=content_details&per_page=100`);
      for (const item of items) {
        const { type, content_id: fileId, page_url: name, title } = item;
        if (type === 'File' && typeof fileId === 'number') this.#attachedFileIds.add(String(fileId));
        if (type !== 'Page' || typeof name !== 'string' || listed.has(name) || listed.has(title)) continue;
        const isLocked = module.state === 'locked' || recordOf(item.content_details).locked_for_user === true;
        unlisted.set(name, { url: name, title, locked_for_user: isLocked });
      }
    }
    return this.#readUnlistedPages([...unlisted.values()]);
  }

  /** Most teachers hide the list of pages, and let the modules lead to them. */
  async #readUnlistedPages(pages: RemoteRecord[]): Promise<boolean> {
    const known = pages.filter((page) => this.#storedPage(page)?.linkedFileIds);
    const waiting = known.filter((page) => !inTurn(known).includes(page));
    let isComplete = true;
    for (const page of pages) {
      const stored = this.#storedPage(page);
      if (stored) this.#seen.add(stored.id);
      if (stored && waiting.includes(page)) {
        this.#noteFiles({}, stored);
        continue;
      }
      const isRead = await this.#attempt({ area: 'modulePage', title: firstText(page.title) }, async () => {
        const isNews = !stored?.linkedFileIds;
        const text = page.locked_for_user === true ? {} : await this.#readPage(firstText(page.url), isNews);
        // A revision doesn't say which page it is of.
        this.#save('page', [{ page_id: stored?.remoteId ?? page.url, ...page, ...text, url: page.url }]);
        return true;
      });
      if (!isRead) isComplete = false;
    }
    return isComplete;
  }

  #storedPage({ url }: RemoteRecord): DreloSource | undefined {
    const ending = `/pages/${encodeURIComponent(firstText(url))}`;
    const isThis = (source: DreloSource) => source.kind === 'page' && source.url.endsWith(ending);
    return this.#store.sources(this.#course.id).find(isThis);
  }

  /** A file that isn't listed needn't be gone: it may have been replaced, or its link stand in what is closed now. */
  #recheckKnownFiles(listed: RemoteItem[]): void {
    for (const source of this.#store.sources(this.#course.id)) {
      const { kind, available, error, remoteId } = source;
      if (kind !== 'file') continue;
      const isListed =
        this.#attachedFileIds.has(remoteId) || listed.some(({ id }) => String(id) === remoteId);
      // Earlier versions took each picture in a text for a file.
      if (this.#picturedFileIds.has(remoteId) && !isListed && !isStudyable(source))
        this.#store.forget(source);
      // A locked file has an error, and may be replaced before it is open again.
      else if (available || error) this.#attachedFileIds.add(remoteId);
    }
  }

  async #readFiles(listed: RemoteItem[], courseFiles: CourseFiles): Promise<void> {
    const files = new Map(listed.map((file) => [file.id, file]));
    const unlisted = Array.from(this.#attachedFileIds, Number).filter((id) => !files.has(id));
    const refused = unlisted.filter((id) => courseFiles.refused.has(this.#fileSourceId(id)));
    for (const id of unlisted) {
      if (files.has(id) || (refused.includes(id) && !inTurn(refused).includes(id))) continue;
      const file = await this.#attemptIfOpen({ area: 'attachment' }, () => this.#readFile(id));
      const sourceId = this.#fileSourceId(id);
      if (file === null && !this.#store.source(sourceId)) courseFiles.refused.add(sourceId);
      else courseFiles.refused.delete(sourceId);
      if (!file) continue;
      if (file.id !== id) this.#moveToSuccessor(id, file);
      files.set(file.id, file);
    }
    const connection = { client: this.#client, signal: this.#signal };
    for (const file of files.values()) {
      const source = this.#sourceOf('file', file);
      await this.#attempt({ area: 'file', title: source.title }, () =>
        courseFiles.update(source, file, connection),
      );
    }
  }

  #fileSourceId(id: number): string {
    return sourceIdOf(this.#course, 'file', { id });
  }

  /** The file, or the one that has replaced it. */
  async #readFile(id: number): Promise<RemoteItem> {
    try {
      const file = await readFile(this.#client, this.#course, id);
      return { ...file, id: Number(file.id ?? id) };
    } catch (error) {
      // Only a 404 means that it is gone. After any other error it stays known, and the next pass asks again.
      if (!hasStatus(error, [404])) this.#seen.add(this.#fileSourceId(id));
      throw error;
    }
  }

  /** What the student has of a replaced file becomes the earlier versions of its successor. */
  #moveToSuccessor(id: number, { id: successorId }: RemoteItem): void {
    const replaced = this.#store.source(this.#fileSourceId(id));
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
    const now = new Date().toISOString();
    const isLasting = (part: FailedPart) => !mayBeMended(part);
    const byUse = [...this.#failures.filter(mayBeMended), ...this.#failures.filter(isLasting)];
    const parts = byUse.slice(0, MAX_FAILURE_LINES);
    const failure = parts.length > 0 && {
      error: parts.map((part) => explainPart(part, 'en')).join('\n'),
      parts,
    };
    const lastSyncedAt = this.#failures.some(mayBeMended) ? this.#course.lastSyncedAt : now;
    this.#store.saveCourse({ ...this.#course, lastSyncedAt, readAt: now, ...toStored(), ...failure });
  }

  /** An item that can't be asked for costs no other, and is named. */
  #list(area: Subject['area'], path: string): Promise<RemoteItem[]> {
    return this.#client.list(`${this.#path}/${path}`, (item) => {
      const title = firstText(item.title, item.display_name, item.name);
      this.#failures.push({ area, title, ...toStored(new Failure('dreloHugeId')) });
    });
  }

  #save(kind: SourceKind, items: RemoteRecord[]): boolean {
    const read = items.map((item) => ({ item, source: this.#sourceOf(kind, item) }));
    for (const { item, source } of read) this.#noteFiles(item, source);
    const news = read.filter(({ source }) => kind === 'announcement' && !this.#store.source(source.id));
    const hasChanged = this.#store.saveSources(read.map(({ source }) => source));
    for (const { item, source } of news) {
      if (source.available)
        this.#listeners.newAnnouncement(source, firstText(item.posted_at, item.created_at));
    }
    return hasChanged;
  }

  /** Of what the site didn't send again, the record knows the files. */
  #noteFiles(item: RemoteRecord, { linkedFileIds = [], attachmentFileIds = [] }: DreloSource): void {
    for (const id of [...attachedFileIds(item), ...linkedFileIds, ...attachmentFileIds])
      this.#attachedFileIds.add(id);
    for (const id of picturedFileIds(item)) this.#picturedFileIds.add(id);
  }

  #sourceOf(kind: SourceKind, item: RemoteRecord): DreloSource {
    const id = sourceIdOf(this.#course, kind, item);
    this.#seen.add(id);
    const reading = { course: this.#course, origin: this.#client.origin, now: new Date() };
    return sourceOf(reading, kind, item, this.#store.source(id));
  }

  /** As `#attempt`, but what the teacher has closed is no failure: the result is then null. */
  #attemptIfOpen<Result>(subject: Subject, read: () => Promise<Result>): Promise<Result | null | undefined> {
    return this.#attempt(subject, async () => {
      try {
        return await read();
      } catch (error) {
        if (!hasStatus(error, CLOSED)) throw error;
        await this.#checkKey(error);
        return null;
      }
    });
  }

  /** A step that fails leaves a line for the student and no result, and the pass goes on. */
  async #attempt<Result>(subject: Subject, step: () => Promise<Result>) {
    try {
      return await step();
    } catch (error) {
      this.#signal.throwIfAborted();
      if (needsNewKey(error)) throw error;
      await this.#checkKey(error);
      this.#failures.push({ ...subject, ...describe(error) });
      return undefined;
    }
  }

  /** A token that was revoked a moment ago gets a 401 too. The profile tells the two apart. */
  async #checkKey(error: unknown): Promise<void> {
    if (!hasStatus(error, [401])) return;
    await this.#client.json(PROFILE).catch((other) => {
      if (needsNewKey(other)) throw other;
    });
  }
}
