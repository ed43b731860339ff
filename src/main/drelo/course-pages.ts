import * as z from 'zod/mini';
import type { DreloSource } from '#contracts/drelo';
import { storedJson } from '../local/checked.ts';
import type { RemoteItem, RemoteRecord } from './client.ts';
import type { PassParts } from './pass-records.ts';
import type { Rechecks } from './rechecks.ts';
import { readPage } from './remote-items.ts';
import { decoded } from './site-links.ts';
import { firstText, sourceIdOf } from './source.ts';

const DAY_MS = 86_400_000;

const homeSchema = z.object({ url: z.string(), title: z.string(), visitedAt: z.number() });

/** As it stands at the end of the page's address. */
const nameOf = ({ url }: DreloSource) => decoded(url.slice(url.lastIndexOf('/') + 1));

/** Reads the pages of a course. */
export class CoursePages {
  readonly #parts: PassParts;
  readonly #path: string;

  constructor(parts: PassParts) {
    this.#parts = parts;
    this.#path = `/api/v1/courses/${parts.course.remoteId}`;
  }

  async readListed(): Promise<RemoteItem[]> {
    const { attempts, records, course } = this.#parts;
    const pages = await attempts.list('page', `${this.#path}/pages?per_page=100`);
    for (const page of pages) {
      records.keep(sourceIdOf(course, 'page', page));
      await attempts.run({ area: 'page', title: firstText(page.title) }, () => this.#update(page));
    }
    return pages;
  }

  /** The list says which pages are locked, and when each was changed: few need to be read. */
  async #update(listed: RemoteItem): Promise<void> {
    const { store, records, course } = this.#parts;
    const stored = store.source(sourceIdOf(course, 'page', listed));
    const isKnown = stored?.linkedFileIds && stored.updatedAt === listed.updated_at;
    const page =
      isKnown || listed.locked_for_user === true
        ? listed
        : { ...(await this.#read(firstText(listed.url), true)), ...listed };
    records.save('page', [page]);
  }

  /**
   * Where the list is hidden, the home page may be all that a student sees of the course. Only who visits it learns
   * which page it is. So it is visited once; whether it is another one by now is asked for nobody but the student
   * themselves, and once a day.
   */
  async readHome(isAsked: boolean, inModules: RemoteRecord[]): Promise<RemoteRecord> {
    const { store, client, course } = this.#parts;
    const key = `drelo-home-page:${course.id}`;
    const known = storedJson(homeSchema, store.database.preference(key));
    const isOld = known && Math.abs(Date.now() - known.visitedAt) > DAY_MS;
    if (known && !(isOld && isAsked)) {
      const page = { url: known.url, title: known.title };
      const isLocked = inModules.some(({ url, locked_for_user }) => url === page.url && locked_for_user);
      if (!isLocked) this.#save({ ...page, ...(await this.#read(page.url, false)) });
      return page;
    }
    const page = await client.json(`${this.#path}/front_page`);
    this.#save(page);
    const home = { url: firstText(page.url), title: firstText(page.title), visitedAt: Date.now() };
    if (page.locked_for_user !== true) store.database.setPreference(key, JSON.stringify(home));
    return home;
  }

  /** Most teachers hide the list of pages, and let the modules lead to them. Returns whether all could be read. */
  async readUnlisted(pages: RemoteRecord[], rechecks: Rechecks): Promise<boolean> {
    const { attempts, records } = this.#parts;
    let isComplete = true;
    for (const page of pages) {
      const stored = this.#stored(page);
      if (stored) records.keep(stored.id);
      const isLocked = page.locked_for_user === true;
      const isInStep = stored?.linkedFileIds && stored.available === !isLocked;
      if (isInStep && (isLocked || !rechecks.isDue(`page ${page.url}`))) {
        records.noteLinks({}, stored);
        continue;
      }
      const isRead = await attempts.run({ area: 'modulePage', title: firstText(page.title) }, async () => {
        const isNews = !stored?.linkedFileIds;
        const text = isLocked ? {} : await this.#read(page.url, isNews);
        this.#save({ ...page, ...text, url: page.url });
        return true;
      });
      if (!isRead) isComplete = false;
    }
    return isComplete;
  }

  /**
   * Where the list is hidden, a page may be found through another text alone, such as the home page, and lead to more.
   * `others` are read, or locked, as far as the site allows. Returns the names that lead to no page yet.
   */
  async readLinked(others: RemoteRecord[], rechecks: Rechecks): Promise<string[]> {
    const { attempts, records, memory } = this.#parts;
    const isOther = (name: string) => others.some(({ url }) => url === name);
    const known = this.#pages().filter(({ available }) => available);
    const knownNames = known.map(nameOf).filter((name) => !isOther(name));
    const dead = new Set(memory.deadPages);
    for (const name of knownNames) records.linkedPages.add(name);
    // It grows while they are read.
    for (const url of records.linkedPages) {
      const stored = this.#stored({ url });
      if (isOther(url) || stored?.available === false) continue;
      const wasRead = stored?.linkedFileIds || dead.has(url);
      if (wasRead && !rechecks.isDue(`page ${url}`, dead.has(url))) {
        if (stored) records.noteLinks({}, stored);
        continue;
      }
      const page = await attempts.runIfOpen({ area: 'page', title: stored?.title ?? url }, () =>
        this.#read(url, !stored && !dead.has(url)),
      );
      if (page === undefined) continue;
      // Titles are unique in a course: the page may have moved, and be known by its other address.
      const isKnown = this.#pages().some((other) => other.title === page?.title && other !== stored);
      if (page?.title && !isKnown) {
        this.#save({ ...page, url });
        dead.delete(url);
      } else if (!stored) dead.add(url);
    }
    return [...dead];
  }

  #read(name: unknown, isNews: boolean): Promise<RemoteRecord> {
    return readPage(this.#parts.client, this.#path, firstText(name), isNews);
  }

  /**
   * A last revision tells no id, so a page keeps the one under which it was first stored. It is known by the address
   * that led to it, though it may have moved from there.
   */
  #save(page: RemoteRecord): void {
    const id = this.#stored(page)?.remoteId ?? page.page_id ?? page.url;
    this.#parts.records.save('page', [{ ...page, page_id: id, html_url: undefined }]);
  }

  #stored({ url }: RemoteRecord): DreloSource | undefined {
    const ending = `/pages/${encodeURIComponent(firstText(url))}`;
    return this.#pages().find((source) => source.url.endsWith(ending));
  }

  #pages(): DreloSource[] {
    return this.#parts.store.sources(this.#parts.course.id).filter(({ kind }) => kind === 'page');
  }
}
