import { codeOf, explain, Failure, type FailureCode } from '#contracts/failures';

export const UNREACHABLE = new Failure('dreloUnreachable').message;

function messageFor(status: number, requiresReconnect: boolean): string {
  if (status === 401 && requiresReconnect) {
    return 'Drelo did not accept your API key. Paste a new key to reconnect.';
  }
  if (status === 401 || status === 403) return new Failure('materialClosed').message;
  if (status === 429) return new Failure('dreloBusy').message;
  return `Drelo could not complete this request (${status}).`;
}

export class DreloHttpError extends Error {
  readonly status: number;
  readonly requiresReconnect: boolean;
  readonly code: FailureCode | undefined;

  constructor(status: number, requiresReconnect = false) {
    super(messageFor(status, requiresReconnect));
    this.status = status;
    this.requiresReconnect = requiresReconnect;
    this.code = requiresReconnect ? 'keyRefused' : undefined;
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

/** Only a new key helps. */
export const needsNewKey = (error: unknown) =>
  codeOf(error) === 'keyLocked' || (error instanceof DreloHttpError && error.requiresReconnect);

export const hasStatus = (error: unknown, statuses: number[]) =>
  error instanceof DreloHttpError && statuses.includes(error.status);

/** What the student reads about a failure. */
export function describe(error: unknown): string {
  if (error instanceof DreloHttpError) return error.message;
  if (!(error instanceof Error) || error.name === 'AbortError' || codeOf(error) === 'noConnection')
    return UNREACHABLE;
  return explain(error, 'en') ?? error.message;
}
