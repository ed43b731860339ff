import { codeOf, explain, type FailureCode } from '#contracts/failures';

export const UNREACHABLE =
  'Could not reach Drelo. Saved materials are available offline; automatic sync will retry.';

function messageFor(status: number, requiresReconnect: boolean): string {
  if (status === 401 && requiresReconnect) {
    return 'Drelo did not accept your API key. Paste a new key to reconnect.';
  }
  if (status === 401 || status === 403) return 'Drelo does not allow access to this material.';
  if (status === 429) return 'Drelo is busy. Automatic sync will try again.';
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

export class DreloDownloadTooLarge extends Error {
  /** Known when the answer announced it. */
  readonly sizeBytes: number | undefined;

  constructor(sizeBytes?: number) {
    super('This file is too large to download here. Open it in Drelo to download it.');
    this.sizeBytes = sizeBytes;
  }
}

/** Most often it is the site's sign-in page. */
export class DreloSentNoPdf extends Error {
  constructor() {
    super('Drelo returned a page instead of the PDF. It will be retried.');
  }
}

export const isTokenRefusal = (error: unknown) => error instanceof DreloHttpError && error.requiresReconnect;

export const hasStatus = (error: unknown, statuses: number[]) =>
  error instanceof DreloHttpError && statuses.includes(error.status);

/** What the student reads about a failure. */
export function describe(error: unknown): string {
  if (error instanceof DreloHttpError) return error.message;
  if (!(error instanceof Error) || error.name === 'AbortError' || codeOf(error) === 'noConnection')
    return UNREACHABLE;
  return explain(error, 'en') ?? error.message;
}
