// One sign-in by authorization code with PKCE: what goes to the browser, and what its return must prove.

import { createHash, randomBytes } from 'node:crypto';
import { ISSUER, RESOURCE } from '#contracts/build-settings';
import { Failure } from '#contracts/failures';
import type { IdentityService, Tokens } from './identity.ts';
import type { ChatGPTCredentials, ChatGPTRegistration } from './vault.ts';

const planScope = 'chatgpt.tokens.use.direct';
const scopes = `openid profile email offline_access resource.invoke ${planScope}`;
/** In place of a client id, asks the service to register one. */
const newClient = 'dynamic_agent_client';

export interface Attempt {
  state: string;
  nonce: string;
  verifier: string;
  /** The saved account that is being reconnected. */
  account?: ChatGPTRegistration;
  pendingClientId?: string;
}

/** What the browser brought back. */
interface Grant {
  code: string;
  clientId: string;
  redirectUri: string;
}

export function beginAttempt(account?: ChatGPTRegistration, pendingClientId?: string): Attempt {
  const random = (bytes: number) => randomBytes(bytes).toString('base64url');
  const secrets = { state: random(32), nonce: random(32), verifier: random(48) };
  return account ? { ...secrets, account } : { ...secrets, pendingClientId };
}

export function authorizationUrl(attempt: Attempt, hostId: string, redirectUri: string): string {
  const { account, pendingClientId, state, nonce, verifier } = attempt;
  const clientId = account?.id ?? pendingClientId;
  const query = new URLSearchParams({
    client_id: clientId ?? newClient,
    ext_agent_host_id: hostId,
    response_type: 'code',
    redirect_uri: redirectUri,
    scope: scopes,
    resource: RESOURCE,
    state,
    nonce,
    code_challenge_method: 'S256',
    code_challenge: createHash('sha256').update(verifier).digest('base64url'),
  });
  if (!clientId) query.set('agent_name_hint', 'Mivex');
  if (account?.credentials) query.set('id_token_hint', account.credentials.idToken);
  if (account?.email) query.set('login_hint', account.email);
  return `${ISSUER}/api/accounts/authorize?${query}`;
}

export function validateCallback({ origin, pathname, searchParams }: URL, attempt: Attempt): Grant {
  if (searchParams.has('error')) {
    throw new Failure('signInDeclined');
  }
  const expected = attempt.account?.id ?? attempt.pendingClientId;
  const clientId = searchParams.get('client_id') ?? expected;
  if (!clientId || clientId === newClient || (expected && clientId !== expected)) {
    throw new Failure('signInMixedUp');
  }
  const code = searchParams.get('code');
  if (!code) throw new Failure('signInUnfinished');
  return { code, clientId, redirectUri: origin + pathname };
}

/** Trades the code for tokens, and makes sure that they are this attempt's and the right account's. */
export async function redeem(
  identity: IdentityService,
  { code, clientId, redirectUri }: Grant,
  { verifier, nonce, account }: Attempt,
  signal: AbortSignal,
): Promise<ChatGPTRegistration> {
  const form = { client_id: clientId, code, code_verifier: verifier, redirect_uri: redirectUri };
  const tokens = await identity.exchange({ grant_type: 'authorization_code', ...form }, signal);
  if (!tokens.id_token) throw new Failure('signInUnverified');
  const claims = await identity.verify(tokens.id_token, clientId);
  if (claims.nonce !== nonce || !claims.sub || (account && claims.sub !== account.subject)) {
    throw new Failure('accountIsOther');
  }
  const email = typeof claims.email === 'string' ? claims.email : '';
  return { id: clientId, subject: claims.sub, email, credentials: credentials(tokens) };
}

/** A refresh may leave out the scopes and the ID token: the previous ones then still hold. */
export function credentials(tokens: Tokens, previous?: ChatGPTCredentials): ChatGPTCredentials {
  const granted = tokens.scope?.split(' ') ?? previous?.scopes ?? [];
  if (!granted.includes(planScope)) {
    throw new Failure('planNotShared');
  }
  return {
    accessToken: tokens.access_token,
    refreshToken: tokens.refresh_token,
    idToken: tokens.id_token || (previous?.idToken ?? ''),
    expiresAt: Date.now() + tokens.expires_in * 1000,
    earliestRefreshAt: tokens.earliest_refresh_at ? tokens.earliest_refresh_at * 1000 : undefined,
    scopes: granted,
  };
}
