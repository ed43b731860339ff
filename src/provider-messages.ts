import { codeOf, explain, type FailureCode } from './failures.ts';

/** All that a student is told about a model's failure. */
export const providerMessages = {
  connect: 'Connect ChatGPT in Settings to generate study material.',
  reconnect: 'Reconnect your ChatGPT account.',
  keychain: 'Unlock your Mac keychain to connect ChatGPT.',
  expired: 'Your ChatGPT connection expired. Reconnect it in Settings.',
  allowance:
    'Your ChatGPT plan allowance is unavailable right now. Check usage in ChatGPT or try again later. Your saved work is unchanged.',
  access:
    'ChatGPT has not enabled plan access for this connection or model. Review your connection in ChatGPT Settings.',
  failed:
    'ChatGPT could not finish generating study material. Try again or choose another model. Your saved work is unchanged.',
  interrupted: 'The connection ended before generation finished. Your saved work is unchanged.',
  declined: 'ChatGPT declined this request.',
};

type ProviderFailure = keyof typeof providerMessages;

export class ProviderError extends Error {
  readonly kind: ProviderFailure;

  constructor(kind: ProviderFailure) {
    super(providerMessages[kind]);
    this.kind = kind;
  }
}

/** With these, a fallback's "try again" would send the student round in circles. */
const lastingFailures: (FailureCode | undefined)[] = [
  'diskFull',
  'diskFailed',
  'notAllowed',
  'libraryBusy',
  'lectureTooLarge',
  'libraryDamaged',
  'programEnded',
];

/** The text of a failure, without what the bridge puts before it; empty when it has none. */
export function failureText(failure: unknown): string {
  const message = failure instanceof Error ? failure.message : typeof failure === 'string' ? failure : '';
  return message.replace(/^Error invoking remote method '[^']+': (?:\w*Error: )?/, '');
}

/** Only texts of our own are shown: any other might quote a request, and with it a token. */
export function toUserMessage(
  failure: unknown,
  fallback = 'This operation could not finish. Please try again.',
): string {
  if (lastingFailures.includes(codeOf(failure))) return explain(failure) ?? fallback;
  const message = failureText(failure);
  return Object.values(providerMessages).includes(message) ? message : fallback;
}

/** Allowance, sign-in or network has failed: the next request would fare no better. */
export const isModelOutOfReach = (failure: unknown) =>
  codeOf(failure) === 'noConnection' ||
  (failure instanceof ProviderError && failure.kind !== 'failed' && failure.kind !== 'declined');

/** The failure for an HTTP status or an error code of the model API. */
export function providerError(status?: number, code = ''): Error {
  if (status === 401) return new ProviderError('expired');
  if (status === 429 || /usage_limit|usage_unavailable/.test(code)) return new ProviderError('allowance');
  return new ProviderError(status === 403 ? 'access' : 'failed');
}

/** A structured answer without exactly one acceptable value. It earns the model a second attempt. */
export class StructuredOutputError extends ProviderError {
  constructor() {
    super('failed');
  }
}
