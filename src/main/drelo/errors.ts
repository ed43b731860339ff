import { domainToUnicode } from 'node:url';
import { codeOf, Failure, type FailureCode, type StoredFailure, toStored } from '#contracts/failures';

function codeFor(status: number, requiresReconnect: boolean): FailureCode {
  if (requiresReconnect) return 'keyExpired';
  if (status === 401 || status === 403) return 'materialClosed';
  return status === 429 ? 'dreloBusy' : 'dreloRefused';
}

export class DreloHttpError extends Failure {
  readonly status: number;
  readonly requiresReconnect: boolean;
  /** As Canvas refuses something. Most other sites send a page. */
  readonly isJson: boolean;

  constructor(status: number, requiresReconnect = false, isJson = false) {
    super(codeFor(status, requiresReconnect), { detail: String(status) });
    this.status = status;
    this.requiresReconnect = requiresReconnect;
    this.isJson = isJson;
  }

  /** For now, or down: asking again at once is no use. */
  get isBusy(): boolean {
    return this.status === 429 || this.status > 500;
  }
}

export class DreloDownloadTooLarge extends Failure {
  /** Known when the answer announced it. */
  readonly sizeBytes: number | undefined;

  constructor(sizeBytes?: number) {
    super('materialTooLarge');
    this.sizeBytes = sizeBytes;
  }
}

/** Only a new token helps. */
export const needsNewKey = (error: unknown) =>
  codeOf(error) === 'keyLocked' || (error instanceof DreloHttpError && error.requiresReconnect);

export const hasStatus = (error: unknown, statuses: number[]) =>
  error instanceof DreloHttpError && statuses.includes(error.status);

/** As students know it: the name of a Korean site travels in other letters. */
export const shownHost = (address: string) => domainToUnicode(new URL(address).hostname);

/** What only something else than Canvas gives to who asks for a profile. */
const answersOfOthers: FailureCode[] = [
  'dreloServiced',
  'dreloUnreadable',
  'dreloEmpty',
  'dreloWrongRedirect',
  'dreloManyRedirects',
];

/**
 * For who is only connecting: no sync will try again, and the address may be wrong. `otherwise` is what to say where
 * the site doesn't answer as Canvas would.
 */
export function connectionFailure(error: unknown, site: string, otherwise: FailureCode): unknown {
  if (!(error instanceof Failure)) return error;
  const host = shownHost(site);
  const failure = (code: FailureCode, detail = host) => new Failure(code, { detail });
  if (error instanceof DreloHttpError) {
    if (error.requiresReconnect) return failure('keyRefused');
    if (error.isBusy || error.status === 500) return failure('siteBusy');
    return failure(error.status === 403 && error.isJson ? 'siteWithoutCourses' : otherwise);
  }
  if (error.code === 'dreloUnreachable') return failure('siteUnreachable');
  if (error.code === 'dreloMoved') return failure('siteElsewhere', error.detail);
  return answersOfOthers.includes(error.code) ? failure(otherwise) : error;
}

/** What is said to be tried again by a sync, which brings neither a large file nor one that the student has deleted. */
const leftToSync: FailureCode[] = ['dreloBusy', 'dreloServiced', 'dreloUnreadable', 'materialIsPage'];

/** For a download that the student has asked for: trying again is up to them. */
export function downloadFailure(error: unknown, site: string): unknown {
  if (!(error instanceof Failure) || needsNewKey(error)) return error;
  if (error.code === 'dreloUnreachable') return new Failure('noConnection');
  return leftToSync.includes(error.code) ? new Failure('siteBusy', { detail: new URL(site).host }) : error;
}

/** What a record keeps of a failure. */
export function describe(error: unknown): StoredFailure {
  const code = codeOf(error);
  if (!(error instanceof Error) || error.name === 'AbortError' || code === 'noConnection')
    return toStored(new Failure('dreloUnreachable'));
  if (error instanceof Failure) return toStored(error);
  return code ? toStored(new Failure(code)) : { ...toStored(), error: error.message };
}
