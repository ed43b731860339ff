import { setTimeout as pause } from 'node:timers/promises';
import {
  createRemoteJWKSet,
  customFetch,
  errors,
  type JWTPayload,
  type JWTVerifyGetKey,
  jwtVerify,
} from 'jose';
import * as z from 'zod';
import { CLOCK_TOLERANCE_SECONDS, ISSUER, KEY_SET_CACHE_MS, RESOURCE } from '#contracts/build-settings';
import { Failure } from '#contracts/failures';
import { readBounded, readBoundedJson } from '../bounded-body.ts';

const answerLimit = 2 ** 20;

const tokensSchema = z.object({
  access_token: z.string().min(1),
  refresh_token: z.string().min(1),
  id_token: z.string().optional(),
  token_type: z.string().regex(/^bearer$/i),
  expires_in: z.number().positive(),
  scope: z.string().optional(),
  earliest_refresh_at: z.number().optional(),
});
export type Tokens = z.infer<typeof tokensSchema>;

/** The service has several names for a token that will never work again. */
const invalidGrant = z.enum([
  'invalid_grant',
  'invalid_refresh_token',
  'token_expired',
  'refresh_token_expired',
  'refresh_token_invalidated',
  'refresh_token_reused',
]);
const invalidGrantSchema = z.object({ error: z.union([invalidGrant, z.object({ code: invalidGrant })]) });
const discoverySchema = z.object({ revocation_endpoint: z.string() });

export class ExchangeError extends Failure {
  /** The code or refresh token is spent, expired or unknown. */
  readonly invalidGrant: boolean;
  /** The service is busy or down: a new connection would fare no better. */
  readonly isPassing: boolean;

  constructor(invalidGrant: boolean, isPassing = false) {
    super('connectionRefused');
    this.invalidGrant = invalidGrant;
    this.isPassing = isPassing;
  }
}

/** A token that has just been made is out of date only by a clock that is wrong. */
const isOutOfDate = (error: unknown) =>
  error instanceof errors.JWTExpired ||
  (error instanceof errors.JWTClaimValidationFailed && ['nbf', 'iat'].includes(error.claim));

export const isInvalidGrant = (error: unknown) => error instanceof ExchangeError && error.invalidGrant;

/** All that the host asks of ChatGPT's identity service. */
export class IdentityService {
  readonly #fetch: typeof globalThis.fetch;
  readonly #keys: JWTVerifyGetKey;

  constructor(send: typeof globalThis.fetch) {
    this.#fetch = send;
    this.#keys = createRemoteJWKSet(new URL(`${ISSUER}/.well-known/jwks.json`), {
      cacheMaxAge: KEY_SET_CACHE_MS,
      [customFetch]: async (url, { signal }) => {
        const answer = await this.#ask(url, signal);
        return new Response(await readBounded(answer, answerLimit), { status: answer.status });
      },
    });
  }

  async exchange(fields: Record<string, string>, signal = AbortSignal.timeout(30_000)): Promise<Tokens> {
    const form = { ...fields, resource: RESOURCE };
    const answer = await this.#ask(`${ISSUER}/api/accounts/oauth/token`, signal, form);
    if (!answer.ok) {
      const refusal = await readBoundedJson(answer, answerLimit).catch(() => undefined);
      const isPassing = answer.status === 429 || answer.status >= 500;
      throw new ExchangeError(invalidGrantSchema.safeParse(refusal).success, isPassing);
    }
    const tokens = tokensSchema.safeParse(await readBoundedJson(answer, answerLimit));
    if (!tokens.success) throw new ExchangeError(false);
    return tokens.data;
  }

  /** Of a token that has just been issued. */
  async verify(idToken: string, clientId: string): Promise<JWTPayload> {
    const { payload } = await jwtVerify(idToken, this.#keys, {
      issuer: ISSUER,
      audience: clientId,
      algorithms: ['RS256'],
      requiredClaims: ['exp', 'sub', 'nonce'],
      clockTolerance: CLOCK_TOLERANCE_SECONDS,
    }).catch((error) => {
      throw isOutOfDate(error) ? new Failure('clockWrong', { cause: error }) : error;
    });
    return payload;
  }

  /** Whether the service confirmed it. Never fails. */
  async revoke(clientId: string, refreshToken: string): Promise<boolean> {
    const form = { token: refreshToken, token_type_hint: 'refresh_token', client_id: clientId };
    try {
      const found = await this.#ask(
        `${ISSUER}/.well-known/openid-configuration`,
        AbortSignal.timeout(10_000),
      );
      const endpoint = discoverySchema.parse(await readBoundedJson(found, answerLimit)).revocation_endpoint;
      if (new URL(endpoint).origin !== ISSUER) return false;
      for (const isLastTry of [false, true]) {
        const answer = await this.#ask(endpoint, AbortSignal.timeout(10_000), form);
        await answer.body?.cancel();
        if (answer.status < 500) return answer.ok;
        if (!isLastTry) await pause(500);
      }
      return false;
    } catch {
      return false;
    }
  }

  /** A redirect counts as a refusal: following it would carry the form's tokens elsewhere. */
  #ask(url: string, signal: AbortSignal, form?: Record<string, string>): Promise<Response> {
    const post = form && { method: 'POST', body: new URLSearchParams(form) };
    return this.#fetch(url, { ...post, signal, redirect: 'manual' });
  }
}
