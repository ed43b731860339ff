import { readFile } from 'node:fs/promises';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { type DreloRequest, type DreloSource, hasWarning, isStudyable, mayBeMended } from '#contracts/drelo';
import { codeOf, Failure, type FailureCode, storedCode, toStored } from '#contracts/failures';
import { officeFileExtension } from '#contracts/office';
import { digestInTurns } from '../../local/digest.ts';
import type { DownloadProgress, DreloClient, RemoteRecord } from '../client.ts';
import { AUTO_DOWNLOAD_BYTES, MANUAL_DOWNLOAD_BYTES, needsManualDownload } from '../downloads.ts';
import { DreloDownloadTooLarge, describe, hasStatus } from '../errors.ts';
import { expectNews } from '../news.ts';
import { readFile as readRemoteFile } from '../remote-items.ts';
import { firstText, sourceOf } from '../source.ts';
import { importMaterial } from './import-material.ts';
import type { MaterialParts } from './parts.ts';
import { isIntact } from './restore.ts';

const brokenPdf: (FailureCode | undefined)[] = ['materialIsPage', 'pdfDamaged', 'pdfWithoutPages'];
const tooMuch: (FailureCode | undefined)[] = ['pdfEngineFailed', 'pdfTooSlow'];

/** Who isn't signed in is refused a file, or sent to a login page, which may lie on another site. */
const otherAnswers: (FailureCode | undefined)[] = [
  'materialIsPage',
  'dreloUnreadable',
  'dreloWrongAddress',
  'dreloManyRedirects',
];
const seemsSignedOut = (error: unknown) =>
  hasStatus(error, [401, 403]) || otherAnswers.includes(codeOf(error));

const unreadableKey = (sourceId: string) => `drelo-unreadable:${sourceId}`;

type Request<Action> = Omit<Extract<DreloRequest, { action: Action }>, 'action'>;
export type DownloadRequest = Request<'download'>;
export type ConversionRequest = Request<'convert-office'>;

interface Connection {
  client: DreloClient;
  signal: AbortSignal;
}

/** Brings the courses' files into the library: by itself during a pass, and the rest when the student asks. */
export class CourseFiles {
  readonly #parts: MaterialParts;
  readonly #changed: () => void;
  /** The files that couldn't be read, or not well, and aren't to be tried again in this run of the app. */
  readonly #triedAgain = new Set<string>();
  /** The last download that broke off. */
  #cutOff: (DownloadProgress & { file: string }) | undefined;

  constructor(parts: MaterialParts, changed: () => void) {
    this.#parts = parts;
    this.#changed = changed;
  }

  /** A pass has found this file. A failure is kept on its record, and thrown if it is the course's too. */
  async update(listed: DreloSource, item: RemoteRecord, connection: Connection): Promise<void> {
    await nextTurn(); // hundreds of unchanged files would otherwise be one long block
    connection.signal.throwIfAborted();
    const stored = this.#parts.store.source(listed.id);
    const isLocked = stored && storedCode(stored) === 'materialLocked';
    const { error, failure } = stored && !isLocked ? stored : toStored();
    const fresh = { ...listed, error, failure };
    const unchanged = stored?.updatedAt === fresh.updatedAt ? stored : undefined;

    // All that is known of the file stays, so that once it is open again only a real change makes it a new version.
    if (!fresh.available)
      this.#save({
        ...(stored ?? fresh),
        available: false,
        ...(error === null ? toStored(new Failure('materialLocked')) : { error, failure }),
      });
    else if (unchanged && this.#isInLibrary({ ...unchanged, error, failure }))
      await this.#keep(fresh, item, connection);
    else if (unchanged && this.#isUnreadable(unchanged, fresh)) this.#keepUnread(fresh);
    else if (unchanged?.downloadDeferred) this.#save(waiting({ ...fresh, ...sizesOf(unchanged) }));
    else if (needsManualDownload(fresh)) this.#save(waiting(fresh));
    else await this.#downloadAutomatically(fresh, item, connection);
  }

  /** The student has seen the file's date and size, and agreed to those. */
  async download(agreed: DownloadRequest, { client, signal }: Connection): Promise<void> {
    const { store } = this.#parts;
    const stored = store.source(agreed.sourceId);
    const course = store.courses().find(({ id }) => id === stored?.courseId);
    if (stored?.kind !== 'file' || !course || !/^\d+$/.test(stored.remoteId)) {
      throw new Failure('materialNotListed');
    }
    const item = await readRemoteFile(client, store, course, stored.remoteId).catch(async (error) => {
      // An expired token gets a 401 too.
      if (hasStatus(error, [401])) await client.checkToken();
      throw error;
    });
    // The site has answered with the file's successor. The next pass brings that into the library.
    if (item.id !== stored.remoteId) {
      expectNews(store.database, course.id);
      throw new Failure('materialChanged');
    }
    const listed = sourceOf({ course, origin: client.origin, now: new Date() }, 'file', item, stored);
    const isMeasured =
      stored.measuredDownloadSize &&
      stored.updatedAt === listed.updatedAt &&
      stored.advertisedSizeBytes === listed.sizeBytes;
    const fresh = isMeasured ? { ...listed, ...sizesOf(stored) } : listed;

    if (!fresh.available) throw new Failure('materialLocked');
    if (fresh.updatedAt !== agreed.updatedAt || fresh.sizeBytes !== agreed.sizeBytes) {
      this.#save(waiting(fresh));
      throw new Failure('materialChanged');
    }
    const limit = fresh.sizeBytes ?? MANUAL_DOWNLOAD_BYTES;
    if (limit > MANUAL_DOWNLOAD_BYTES) {
      throw new Failure('materialOverLimit');
    }
    await this.#import(fresh, await this.#fetch(fresh, item, client, limit), signal, true);
  }

  /** Makes documents of a Word or Hangul file that is downloaded already. */
  async convertOffice({ sourceId, versionHash, locale }: ConversionRequest, signal: AbortSignal) {
    signal.throwIfAborted();
    const { store, files } = this.#parts;
    const source = store.source(sourceId);
    const version = source?.versions.at(-1);
    if (!source || !version || source.downloadDeferred || !officeFileExtension.test(source.title)) {
      throw new Failure('materialNotDownloaded', { locale });
    }
    if (version.hash !== versionHash) throw new Failure('materialHasNewVersion', { locale });
    if (version.documentIds.length > 0) return;
    const bytes = files.hasDocument(version.path) && (await readFile(files.documentPath(version.path)));
    if (!bytes || (await digestInTurns(bytes)) !== version.hash)
      throw new Failure('materialLost', { locale });
    await importMaterial(this.#parts, { source, bytes, signal, convertOffice: { locale } });
  }

  /** Whether nothing is left to do for it, unless the site has changed it. */
  isSettled(stored: DreloSource): boolean {
    if (!stored.available || stored.downloadDeferred || this.#isInLibrary(stored)) return true;
    return stored.error !== null && !hasWarning(stored) && !mayBeMended(stored);
  }

  #isInLibrary(stored: DreloSource): boolean {
    const version = stored.versions.at(-1);
    const hasFailed = stored.error !== null && !hasWarning(stored);
    return !stored.downloadDeferred && !hasFailed && version !== undefined && isIntact(this.#parts, version);
  }

  /** What went wrong before may work today, such as a conversion; but a failed try mustn't cost what is there. */
  async #keep(fresh: DreloSource, item: RemoteRecord, { client, signal }: Connection): Promise<void> {
    this.#save({ ...fresh, downloadDeferred: false });
    if (!hasWarning(fresh) || needsManualDownload(fresh) || this.#wasTriedAgain(fresh)) return;
    try {
      const bytes = await this.#fetch(fresh, item, client);
      if (bytes.length === fresh.sizeBytes) {
        await this.#import(fresh, bytes, signal);
        this.#rememberFailure(fresh);
      }
    } catch {
      signal.throwIfAborted();
    }
    this.#triedAgain.add(fresh.id);
  }

  async #downloadAutomatically(
    fresh: DreloSource,
    item: RemoteRecord,
    { client, signal }: Connection,
  ): Promise<void> {
    let bytes: Uint8Array | undefined;
    try {
      bytes = await this.#fetch(fresh, item, client);
      await this.#import(fresh, bytes, signal);
    } catch (error) {
      signal.throwIfAborted();
      if (error instanceof DreloDownloadTooLarge) {
        const sizes = { sizeBytes: error.sizeBytes, advertisedSizeBytes: fresh.sizeBytes };
        return this.#save(waiting({ ...fresh, ...sizes, measuredDownloadSize: true }));
      }
      if (seemsSignedOut(error)) await client.checkToken();
      const isBroken = !bytes?.length || brokenPdf.includes(codeOf(error));
      if (isBroken && bytes?.length === fresh.sizeBytes)
        return this.#keepUnread({ ...fresh, ...toStored(new Failure('materialBroken')) });
      if (tooMuch.includes(codeOf(error))) {
        const stored = this.#parts.store.source(fresh.id);
        if (stored?.updatedAt === fresh.updatedAt && tooMuch.includes(storedCode(stored)))
          this.#rememberFailure(fresh);
        this.#triedAgain.add(fresh.id);
      }
      this.#save({ ...fresh, ...describe(error) });
      // The site may refuse it for good. Its card tells of it, and the course is in step all the same.
      if (!hasStatus(error, [401, 403, 404, 410]) || isStudyable(fresh)) throw error;
    }
  }

  /** Downloading it again brings nothing new: only another upload or, for one that was too much, a second try. */
  #isUnreadable(stored: DreloSource, fresh: DreloSource): boolean {
    const code = storedCode(stored);
    const isTooMuch = tooMuch.includes(code) && this.#wasTriedAgain(fresh);
    return (code === 'materialBroken' || isTooMuch) && stored.sizeBytes === fresh.sizeBytes;
  }

  #wasTriedAgain({ id, updatedAt }: DreloSource): boolean {
    return (
      this.#triedAgain.has(id) ||
      this.#parts.store.database.preference(unreadableKey(id)) === this.#attemptAt(updatedAt)
    );
  }

  /** After its second try. A third, in any run, waits until the file or the parser has changed. */
  #rememberFailure({ id, updatedAt }: DreloSource): void {
    this.#parts.store.database.setPreference(unreadableKey(id), this.#attemptAt(updatedAt));
  }

  #attemptAt(updatedAt: string): string {
    return `${updatedAt} ${this.#parts.parser.version}`;
  }

  /** Its card tells of the failure, unless an earlier version lies in the library: then the course does. */
  #keepUnread(fresh: DreloSource): void {
    this.#save(fresh);
    if (isStudyable(fresh)) throw new Failure(storedCode(fresh) ?? 'materialBroken');
  }

  /** Goes on where the last download of the same file broke off. */
  async #fetch(
    { id, updatedAt }: DreloSource,
    item: RemoteRecord,
    client: DreloClient,
    limit = AUTO_DOWNLOAD_BYTES,
  ): Promise<Uint8Array> {
    const file = `${id} ${updatedAt}`;
    const progress = this.#cutOff?.file === file ? this.#cutOff : { file };
    try {
      return await client.download(addressOf(item), limit, progress);
    } finally {
      if (progress.begun) this.#cutOff = progress;
      else if (this.#cutOff === progress) this.#cutOff = undefined;
    }
  }

  async #import(fresh: DreloSource, bytes: Uint8Array, signal: AbortSignal, isWanted = false): Promise<void> {
    const source = { ...fresh, downloadDeferred: false };
    await importMaterial(this.#parts, { source, bytes, signal, isWanted });
    this.#changed();
  }

  #save(source: DreloSource): void {
    if (this.#parts.store.saveSources([source])) this.#changed();
  }
}

const waiting = (source: DreloSource): DreloSource => ({
  ...source,
  text: '',
  ...toStored(),
  downloadDeferred: true,
});

const sizesOf = ({ sizeBytes, advertisedSizeBytes, measuredDownloadSize }: DreloSource) => ({
  sizeBytes,
  advertisedSizeBytes,
  measuredDownloadSize,
});

function addressOf(item: RemoteRecord): string {
  const url = firstText(item.url);
  if (!url) throw new Failure('materialWithoutAddress');
  return url;
}
