import { setImmediate as nextTurn } from 'node:timers/promises';
import { isStudyable } from '#contracts/drelo';
import { storedCode } from '#contracts/failures';
import type { RemoteItem, RemoteRecord } from './client.ts';
import { hasStatus } from './errors.ts';
import type { PassParts } from './pass-records.ts';
import type { Rechecks } from './rechecks.ts';
import { readFile } from './remote-items.ts';
import { firstText, sourceIdOf } from './source.ts';

const nameOf = (file: RemoteRecord) => firstText(file.display_name);

/** The files of a course that its list doesn't name. Each must be asked for by itself. */
export class LinkedFiles {
  readonly #parts: PassParts;
  readonly deadLinks: Set<string>;

  constructor(parts: PassParts) {
    this.#parts = parts;
    this.deadLinks = new Set(parts.memory.deadLinks);
  }

  /** A file that isn't listed needn't be gone: it may have been replaced, or its link stand in what is closed now. */
  recheckKnown(listed: RemoteItem[]): void {
    const { store, course, records } = this.#parts;
    for (const source of store.sources(course.id)) {
      const { kind, available, error, remoteId } = source;
      if (kind !== 'file') continue;
      const isListed =
        records.linkedFileIds.has(remoteId) || listed.some(({ id }) => String(id) === remoteId);
      // Earlier versions took each picture in a text for a file.
      if (records.picturedFileIds.has(remoteId) && !isListed && !isStudyable(source)) store.forget(source);
      // A locked file has an error, and may be replaced before it is open again.
      else if (available || error) records.linkedFileIds.add(remoteId);
    }
  }

  /**
   * The listed files and all that are new. Those that are in step are asked for only when it is their turn, or when they
   * seem to have changed. `open` are those that a module shows as open.
   */
  async find(listed: RemoteItem[], open: string[], rechecks: Rechecks): Promise<RemoteRecord[]> {
    const { store, records } = this.#parts;
    const files = new Map<string, RemoteRecord>(listed.map((file) => [String(file.id), file]));
    const unlisted = [...records.linkedFileIds].filter((id) => !files.has(id));
    const settled: string[] = [];
    for (const id of unlisted) {
      await nextTurn(); // to look for hundreds of files on the disk would otherwise be one long block
      if (this.#isSettled(id, open)) settled.push(id);
      else await this.#ask(id, files);
    }

    // Where a teacher uploads a file anew, the old one gives way to one of the same name.
    const isNew = (file: RemoteRecord) => !store.source(this.#sourceId(String(file.id)));
    const newNames = new Set([...files.values()].filter(isNew).map(nameOf));
    for (const id of settled) {
      const sourceId = this.#sourceId(id);
      const stored = store.source(sourceId);
      const isDue = rechecks.isDue(`file ${id}`, stored?.error !== null);
      if (isDue || newNames.has(stored?.title ?? '')) await this.#ask(id, files);
      else records.keep(sourceId);
    }
    return [...files.values()];
  }

  #sourceId(id: string): string {
    return sourceIdOf(this.#parts.course, 'file', { id });
  }

  #isSettled(id: string, open: string[]): boolean {
    const { store, courseFiles } = this.#parts;
    const stored = store.source(this.#sourceId(id));
    if (!stored) return this.deadLinks.has(id);
    const isUnlocked = open.includes(id) && storedCode(stored) === 'materialLocked';
    return !isUnlocked && courseFiles.isSettled(stored);
  }

  async #ask(id: string, files: Map<string, RemoteRecord>): Promise<void> {
    if (files.has(id)) return;
    const { store, attempts } = this.#parts;
    const file = await attempts.runIfOpen({ area: 'attachment' }, () => this.#read(id));
    const isOther = file && file.id !== id;
    if ((file === null || isOther) && !store.source(this.#sourceId(id))) this.deadLinks.add(id);
    else this.deadLinks.delete(id);
    if (!file) return;
    if (isOther) this.#moveToSuccessor(id, file.id);
    files.set(file.id, file);
  }

  /** The file, or the one that has replaced it. */
  async #read(id: string) {
    const { store, client, course, records } = this.#parts;
    try {
      return await readFile(client, store, course, id, this.deadLinks.has(id), records.locations.get(id));
    } catch (error) {
      // Only a 404 means that it is gone. After any other error it stays known, and a later pass asks again.
      if (!hasStatus(error, [404])) records.keep(this.#sourceId(id));
      throw error;
    }
  }

  /** What the student has of a replaced file becomes the earlier versions of its successor. */
  #moveToSuccessor(id: string, successorId: string): void {
    const { store } = this.#parts;
    const replaced = store.source(this.#sourceId(id));
    if (!replaced) return;
    const newId = this.#sourceId(successorId);
    const own = store.source(newId);
    const replacedIds = [...(own?.replacedIds ?? []), ...(replaced.replacedIds ?? []), id];
    store.replaceFile(
      replaced,
      own?.versions.length
        ? {
            ...own,
            replacedIds,
            fileDate: replaced.fileDate ?? own.fileDate,
            versions: [...replaced.versions, ...own.versions],
          }
        : // Still with the old file's date, so that the successor is yet to be downloaded.
          { ...replaced, replacedIds, id: newId, remoteId: successorId },
    );
  }
}
