/*
 * Tests how access tokens are renewed, kept and revoked. Most tests start from nearExpiry, where
 * the next accessToken call has to refresh, and some hold that refresh open while the student
 * quits, disconnects or reconnects. Others queue a bad answer and check what the caller sees and
 * what the file holds. The clock is moved by hand, and restart() reads the saved state anew.
 */
import { expect, test, vi } from 'vitest';
import { ISSUER } from '#contracts/build-settings';
import { latch } from '../../../test/latch.ts';
import { advanceClock, type OpenChatGPT, openChatGPT } from '../../../test/open-chatgpt.ts';
import { isInvalidGrant, listModels } from './index.ts';

/**
 * Leaves out the ID token and the scopes, and spells the token type in capitals, which the schema
 * accepts.
 */
const renewed = { access_token: 'new', refresh_token: 'newer', token_type: 'BEARER', expires_in: 3600 };
const status = (code: number) => () => new Response(null, { status: code });

/** A connected student whose token is about to run out. */
async function nearExpiry() {
  const student = await openChatGPT();
  const id = await student.signInAs('garam');
  advanceClock(3550);
  return { ...student, id };
}

/**
 * Once asked resolves, the refresh request is open, and it stays so until answer is called.
 */
function holdRefresh({ outside }: OpenChatGPT) {
  const [asked, answered] = [latch(), latch()];
  outside.answerNext('oauth/token', async () => {
    asked.open();
    await answered.opened;
    return Response.json({ ...renewed, id_token: '' });
  });
  return { asked: asked.opened, answer: answered.open };
}

test('two calls refresh once, quitting waits for it, and what the answer leaves out is kept', async () => {
  const student = await nearExpiry();
  const { idToken, scopes } = student.auth.vault.active().credentials;
  const refresh = holdRefresh(student);
  const tokens = Promise.all([student.auth.accessToken(), student.auth.accessToken()]);
  // Closing starts while the refresh is still open. Once it resolves, the file must already hold
  // the new tokens.
  const closed = student.auth.close();
  refresh.answer();
  await closed;
  expect(student.restart().vault.active().credentials).toMatchObject({
    refreshToken: 'newer',
    idToken,
    scopes,
  });
  expect(await tokens).toEqual(['new', 'new']);
  // Signing in posted to the same address with a code, so only forms with a refresh token are
  // counted.
  expect(student.sentTo('oauth/token').filter((form) => form.includes('refresh_token'))).toHaveLength(1);
});

test('quitting gives up on a refresh after three seconds', async () => {
  const student = await openChatGPT();
  // Timers and Date are faked before the sign-in, so that the limit on quitting can be reached
  // without waiting.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], shouldAdvanceTime: true });
  await student.signInAs('garam');
  advanceClock(3550);
  const refresh = holdRefresh(student);
  student.auth.accessToken().catch(() => {});
  // Closing before the request is open could find nothing to wait for.
  await refresh.asked;
  const onClosed = vi.fn();
  student.auth.close().then(onClosed);
  await vi.advanceTimersByTimeAsync(2000);
  expect(onClosed).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1000);
  expect(onClosed).toHaveBeenCalled();
});

// Neither body passes: the first cannot be parsed, and the second has a lifetime of 0 where a
// positive one is required.
test.each([
  ['is no JSON', 'access_token=secret'],
  ['has no lifetime', JSON.stringify({ ...renewed, access_token: 'secret', expires_in: 0 })],
])('a refresh whose answer %s changes nothing, and is not quoted', async (_, body) => {
  const { auth, outside, restart } = await nearExpiry();
  const before = auth.vault.state;
  outside.answerNext('oauth/token', () => new Response(body));
  // The pattern allows just words and spaces after the first sentence, so a quoted body with its
  // equals sign, braces or quotation marks would not match.
  await expect(auth.accessToken()).rejects.toThrow(/^ChatGPT could not complete this connection\. [\w ]+\.$/);
  expect(restart().vault.state).toEqual(before);
});

// The status is 401 in each row, so the code alone decides, whether it is the error itself or lies
// inside it.
test.each([
  [{ error: 'invalid_grant' }, true],
  [{ error: { code: 'refresh_token_expired' } }, true],
  [{ error: 'token_expired' }, true],
  [{ error: { code: 'server_error' } }, false],
])('the refusal %j means that the student must reconnect: %s', async (refusal, isDead) => {
  const { auth, outside } = await nearExpiry();
  outside.answerNext('oauth/token', () => Response.json(refusal, { status: 401 }));
  expect(await auth.accessToken().catch(isInvalidGrant)).toBe(isDead);
});

test('a disconnect during a refresh wins, and revokes the new token', async () => {
  const student = await nearExpiry();
  const refresh = holdRefresh(student);
  student.auth.accessToken();
  // The disconnect is asked for while the refresh is open, and the token that arrives afterwards
  // must be revoked in place of the spent one.
  const revoked = student.auth.disconnect(student.id);
  refresh.answer();
  expect(await revoked).toBe(true);
  expect(student.sentTo('/revoke')).toEqual([expect.stringContaining('token=newer&')]);
  expect(student.restart().vault.accounts()).toMatchObject([{ connected: false, active: false }]);
  expect(() => student.auth.select(student.id)).toThrow('Reconnect this ChatGPT account first.');
});

test('a reconnect during a refresh wins', async () => {
  const student = await nearExpiry();
  const refresh = holdRefresh(student);
  const token = student.auth.accessToken();
  await refresh.asked;
  await student.auth.connect(student.id);
  // By now the reconnection has saved its own tokens, so the late answer must be dropped and not
  // overwrite them.
  refresh.answer();
  await expect(token).rejects.toThrow('Your ChatGPT connection changed.');
  expect(await student.auth.accessToken()).not.toBe('new');
});

test('a refresh that fails is tried again; one that cannot be saved is used, and saved later', async () => {
  const { auth, outside, secrets, restart } = await nearExpiry();
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  outside.answerNext('oauth/token', status(503));
  await expect(auth.accessToken()).rejects.toThrow('could not complete this connection');

  // Encryption is unavailable for one save. The old refresh token is spent by then, so the new
  // tokens live in memory until the next call writes them.
  vi.spyOn(secrets, 'available').mockReturnValueOnce(false);
  const token = await auth.accessToken();
  expect(restart().vault.active().credentials.accessToken).not.toBe(token);
  expect(await auth.accessToken()).toBe(token);
  expect(restart().vault.active().credentials.accessToken).toBe(token);
  // The failed save is logged, but without the token.
  expect(String(log.mock.calls)).not.toContain(token);
});

test('a token that may not be renewed yet is used to its last second', async () => {
  const { auth, signInAs } = await openChatGPT();
  // Renewal is barred until 4000 s. At 3550 s the token still serves, at 3610 s it has run out and
  // cannot be renewed yet, and at 4010 s the refresh goes through.
  await signInAs('garam', { forged: { answer: { earliest_refresh_at: Date.now() / 1000 + 4000 } } });
  const token = await auth.accessToken();
  advanceClock(3550);
  expect(await auth.accessToken()).toBe(token);
  advanceClock(60);
  await expect(auth.accessToken()).rejects.toThrow('ChatGPT is not ready to renew yet.');
  advanceClock(400);
  expect(await auth.accessToken()).not.toBe(token);
});

/**
 * The address begins with the issuer's text but has another origin, so a comparison of prefixes
 * would be fooled.
 */
const elsewhere = () => Response.json({ revocation_endpoint: `${ISSUER}.elsewhere.example/revoke` });

// The number counts requests to the revocation endpoint. It is 0 when discovery fails, 1 after a
// plain refusal, and 2 after a 503, which is tried once more. The last column is what disconnect
// reports.
test.each([
  ['names another origin', 'openid-configuration', [elsewhere], 0, false],
  ['cannot be read', 'openid-configuration', [status(500)], 0, false],
  ['refuses', '/revoke', [status(400)], 1, false],
  ['is down', '/revoke', [status(503), status(503)], 2, false],
  ['stumbles once', '/revoke', [status(503)], 2, true],
])('the account is disconnected here even when the service %s', async (_, path, answers, tries, revoked) => {
  const { auth, outside, signInAs, sentTo, restart } = await openChatGPT();
  const id = await signInAs('garam');
  for (const answer of answers) outside.answerNext(path, answer);
  expect(await auth.disconnect(id)).toBe(revoked);
  expect(sentTo('/revoke')).toHaveLength(tries);
  expect(restart().vault.get(id).credentials).toBeUndefined();
});

test('no request may follow a redirect', async () => {
  const { auth, send, id } = await nearExpiry();
  await listModels(auth);
  await auth.disconnect(id);
  // Six requests: the code and the key set for signing in, the refresh and the list for
  // listModels, then discovery and revocation for the disconnect.
  expect(send.mock.calls.map(([, init]) => init?.redirect)).toEqual(Array(6).fill('manual'));
});
