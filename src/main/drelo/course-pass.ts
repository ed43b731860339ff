import { type DreloCourse, type DreloSource, mayBeMended } from '#contracts/drelo';
import { explainPart, type FailedPart, toStored } from '#contracts/failures';
import type { CourseArea } from '#contracts/failures/drelo';
import { listAnnouncements, SINCE_EVER } from './announcements.ts';
import { Attempts } from './attempts.ts';
import { byCheckpoint } from './checkpoints.ts';
import type { DreloClient, RemoteItem, RemoteRecord } from './client.ts';
import { CoursePages } from './course-pages.ts';
import { LinkedFiles } from './linked-files.ts';
import type { CourseFiles } from './materials/index.ts';
import { hasNews, settleNews } from './news.ts';
import { PassRecords, readPassMemory, savePassMemory } from './pass-records.ts';
import { Rechecks } from './rechecks.ts';
import { recordOf, recordsOf, type SourceKind } from './source.ts';
import type { DreloStore } from './store.ts';

const ASSIGNMENT_LIST = 'assignments?include[]=submission&include[]=checkpoints&per_page=100';
const MODULE_LIST = 'modules?include[]=items&include[]=content_details&per_page=100';
const MAX_FAILURE_LINES = 6;

/** Called with what a pass has read. */
interface PassListeners {
  /** Gets the course as the site sent it, with its syllabus. */
  syllabus(record: RemoteRecord): Promise<void>;
  newAnnouncement(source: DreloSource, publishedAt: string): void;
}

/** What is known before the course itself is asked for anything. */
export interface KnownAhead {
  /** As the list of courses has it. */
  record: RemoteRecord;
  announcements: RemoteItem[] | undefined;
  /** Whether the student has asked for the pass. */
  isAsked: boolean;
  /** What it asks for again, of all that no list dates. If news is expected, it asks for everything. */
  due: Set<string> | undefined;
}

/** By title too: a module may still name a page that has moved by its former address. */
const isAmong = (pages: RemoteRecord[], { url, title }: RemoteRecord) =>
  pages.some((page) => page.url === url || page.title === title);

/** One reading of one course. It fails only when it is cancelled or the token is refused. */
export class CoursePass {
  readonly #store: DreloStore;
  readonly #client: DreloClient;
  readonly #course: DreloCourse;
  readonly #signal: AbortSignal;
  readonly #listeners: PassListeners;
  readonly #path: string;
  readonly #attempts: Attempts;
  readonly #records: PassRecords;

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
    this.#attempts = new Attempts(client, signal);
    this.#records = new PassRecords(store, course, client, listeners.newAnnouncement);
  }

  /**
   * The site takes whatever is read below the course for the student's presence there, and each list for a view. So no
   * list is read twice, and nothing there that it also tells elsewhere.
   */
  async readEverything(
    courseFiles: CourseFiles,
    { record, announcements, isAsked, due }: KnownAhead,
  ): Promise<void> {
    const [store, client, course] = [this.#store, this.#client, this.#course];
    const [records, attempts] = [this.#records, this.#attempts];
    const memory = readPassMemory(store.database, course.id);
    const begun = client.requests;
    const parts = { store, client, course, records, attempts, courseFiles, memory };
    const coursePages = new CoursePages(parts);
    const linkedFiles = new LinkedFiles(parts);

    await attempts.run({ area: 'syllabus' }, () => this.#readSyllabus(record));
    await this.#readList('announcement', async () => announcements ?? (await this.#listAnnouncements()));
    const hasAssignments = await this.#readList('assignment', async () =>
      (await this.#list('assignment', ASSIGNMENT_LIST)).flatMap(byCheckpoint),
    );
    const pages = await attempts.runIfOpen({ area: 'page' }, () => coursePages.readListed());
    const files = await attempts.runIfOpen({ area: 'file' }, () => this.#list('file', 'files?per_page=100'));
    const hasDiscussions = await this.#readList('discussion', async () =>
      (await this.#list('discussion', 'discussion_topics?per_page=100')).filter(
        (topic) => !records.isAnnouncement(topic),
      ),
    );
    const modules = await attempts.runIfOpen({ area: 'modules' }, () => this.#readModules());
    const inModules = modules?.pages ?? [];
    const hasHiddenHome = pages === null && (record.default_view ?? 'wiki') === 'wiki';
    const home =
      hasHiddenHome &&
      (await attempts.runIfOpen({ area: 'page' }, () => coursePages.readHome(isAsked, inModules)));
    const read = [...(pages ?? []), ...(home ? [home] : [])];
    const rechecks = new Rechecks(memory, client, hasNews(store.database, course.id) ? undefined : due);
    const unread = inModules.filter((page) => !isAmong(read, page));
    const hasAllPages = await coursePages.readUnlisted(unread, rechecks);
    const deadPages = pages === null ? await coursePages.readLinked([...read, ...inModules], rechecks) : [];

    // Not after a failure, nor in a course that is closed as a whole: the site would be asked hundreds of times.
    const isOpen =
      files !== undefined && Boolean(files || pages || modules || home || hasAssignments || hasDiscussions);
    if (isOpen) linkedFiles.recheckKnown(files ?? []);
    const connection = { client, signal: this.#signal };
    for (const file of await linkedFiles.find(files ?? [], modules?.openFileIds ?? [], rechecks)) {
      const source = records.sourceOf('file', file);
      await attempts.run({ area: 'file', title: source.title }, () =>
        courseFiles.update(source, file, connection),
      );
    }

    await attempts.checkKey();
    // Pages may stand in a module alone, and files behind any link: only now is it known which are gone.
    if (pages && modules && hasAllPages) records.markGone('page');
    const hasFailed = attempts.failures.some(mayBeMended);
    if (isOpen && !hasFailed) records.markGone('file');
    const deadLinks = [...linkedFiles.deadLinks];
    const requests = client.requests - begun - rechecks.count;
    const next = { turn: memory.turn + 1, deadLinks, deadPages, asked: rechecks.asked, requests };
    savePassMemory(store.database, course.id, next);
    settleNews(store.database, course.id, hasFailed);
    this.#finish();
  }

  /** Whether there was news among them. */
  saveAnnouncements(announcements: RemoteItem[]): boolean {
    return this.#records.save('announcement', announcements);
  }

  async #readSyllabus(listed: RemoteRecord): Promise<void> {
    if (!listed.name) return; // of a course that is closed by date, the site lists nothing but the id
    const isWhole = listed.syllabus_body !== undefined;
    const record = isWhole ? listed : await this.#client.json(`${this.#path}?include[]=syllabus_body`);
    const syllabus = this.#records.sourceOf('syllabus', record);
    this.#records.noteLinks(record, syllabus);
    // The site dates a syllabus by the making of its course, but its "March 20" means the term's year.
    const { database } = this.#store;
    const term = database.find('terms', database.find('courses', this.#course.id)?.term_id ?? '');
    const newYear = term ? `${term.year}-01-01T00:00:00Z` : '';
    const isOlder = Date.parse(syllabus.updatedAt) < Date.parse(newYear);
    this.#store.saveSources([isOlder ? { ...syllabus, updatedAt: newYear } : syllabus]);
    await this.#listeners.syllabus(record);
  }

  /** Whether it is open. */
  async #readList(kind: SourceKind, read: () => Promise<RemoteRecord[]>): Promise<boolean> {
    const isRead = await this.#attempts.runIfOpen({ area: kind }, async () => {
      this.#records.save(kind, await read());
      this.#records.markGone(kind);
      return true;
    });
    return isRead ?? false;
  }

  /** The pages that the modules lead to, and those of their files that are open. */
  async #readModules() {
    const pages: RemoteRecord[] = [];
    const openFileIds: string[] = [];
    for (const module of await this.#list('modules', MODULE_LIST)) {
      const embedded = recordsOf(module.items);
      const items =
        module.items_count === embedded.length
          ? embedded
          : await this.#list('modules', `modules/${module.id}/items?include[]=content_details&per_page=100`);
      for (const item of items) {
        const { type, content_id: fileId, page_url: url, title, content_details } = item;
        const isLocked = module.state === 'locked' || recordOf(content_details).locked_for_user === true;
        if (type === 'File' && typeof fileId === 'number') {
          this.#records.linkedFileIds.add(String(fileId));
          if (!isLocked) openFileIds.push(String(fileId));
        }
        // Teachers also enter the address of a file or page of the site itself.
        if (type === 'ExternalUrl' && !isLocked) this.#records.noteText({ body: item.external_url });
        if (type === 'Page' && typeof url === 'string') pages.push({ url, title, locked_for_user: isLocked });
      }
    }
    return { pages, openFileIds };
  }

  async #listAnnouncements(): Promise<RemoteItem[]> {
    const course = this.#course;
    return (await listAnnouncements(this.#client, [course], SINCE_EVER)).get(course.remoteId) ?? [];
  }

  #list(area: CourseArea, path: string): Promise<RemoteItem[]> {
    return this.#attempts.list(area, `${this.#path}/${path}`);
  }

  #finish(): void {
    const { failures } = this.#attempts;
    const now = new Date().toISOString();
    const isLasting = (part: FailedPart) => !mayBeMended(part);
    const byUse = [...failures.filter(mayBeMended), ...failures.filter(isLasting)];
    const parts = byUse.slice(0, MAX_FAILURE_LINES);
    const failure = parts.length > 0 && {
      error: parts.map((part) => explainPart(part, 'en')).join('\n'),
      parts,
    };
    const lastSyncedAt = failures.some(mayBeMended) ? this.#course.lastSyncedAt : now;
    this.#store.saveCourse({ ...this.#course, lastSyncedAt, readAt: now, ...toStored(), ...failure });
  }
}
