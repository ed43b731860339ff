import { get } from 'node:http';
import { describe, expect, test, vi } from 'vitest';
import { latch } from '../../../test/latch.ts';
import { type OpenChatGPT, openChatGPT } from '../../../test/open-chatgpt.ts';
import type { Account } from '../../../test/stand-ins/identity.ts';

/**
 * The error may be a string or an object with a code, since the service uses both forms.
 */
const refusal = (error: unknown) => () => Response.json({ error }, { status: 400 });
const shown = async (address: URL | string, init?: RequestInit) => {
  const answer = await fetch(address, init);
  return `${answer.status} ${await answer.text()}`;
};

/**
 * Null removes a parameter. The address is copied, so the original callback can still be used
 * afterwards.
 */
function changed(address: URL, query: Record<string, string | null>): URL {
  const copy = new URL(address);
  for (const [name, value] of Object.entries(query)) {
    if (value === null) copy.searchParams.delete(name);
    else copy.searchParams.set(name, value);
  }
  return copy;
}

/** A sign-in whose page is open, and the text that it will end with. */
async function begin({ auth, holdNextPage }: OpenChatGPT, id?: string) {
  // The page must be held before connect starts, or the browser would finish the sign-in by
  // itself.
  const page = holdNextPage();
  // Both outcomes become text, so a rejection that comes while the test is busy elsewhere is
  // already handled.
  const ended = auth.connect(id).then(
    () => 'connected',
    (error: Error) => error.message,
  );
  return { callback: await page, ended };
}

test('stray callbacks are turned away, the right one connects, and the server closes behind it', async () => {
  const student = await openChatGPT();
  const { callback, ended } = await begin(student);
  // Only the Host header differs from the right callback, and that alone must be enough for a 404.
  const asOtherHost = await new Promise((resolve) =>
    get(callback, { headers: { host: `localhost:${callback.port}` } }, (answer) =>
      resolve(answer.statusCode),
    ),
  );
  expect(asOtherHost).toBe(404);
  expect(await shown(callback, { method: 'POST' })).toBe('404 Not found');
  expect(await shown(`${callback.origin}//`)).toBe('404 Not found');
  // A missing state and two wrong ones. The last has 43 characters but 129 bytes in UTF-8, so a
  // comparison that checks length in characters and then compares bytes would stumble over it.
  for (const state of [null, 'x'.repeat(43), '한'.repeat(43)]) {
    expect(await shown(changed(callback, { state }))).toBe('400 Invalid sign-in request.');
  }
  // The stray requests have not ended the attempt: it still blocks a second one.
  await expect(student.auth.connect()).rejects.toThrow('Finish or cancel the current ChatGPT sign-in first.');

  // Holding the key set keeps the first callback in the middle of its verification, so the second
  // arrives while the code is being redeemed. It is refused although its state is right.
  const [asked, answered] = [latch(), latch()];
  student.outside.answerNext('jwks', async ({ url }) => {
    asked.open();
    await answered.opened;
    return student.outside.fetch(url);
  });
  const first = shown(callback);
  await asked.opened;
  expect(await shown(callback)).toBe('400 Invalid sign-in request.');
  answered.open();
  expect(await first).toBe('200 ChatGPT is connected. You can close this tab and return to Mivex.');
  expect(await ended).toBe('connected');
  // The connection itself fails, which shows that the server is gone and not merely refusing.
  await expect(fetch(callback)).rejects.toThrow();
  expect(student.pages()).toMatchObject([{ client_id: 'dynamic_agent_client', agent_name_hint: 'Mivex' }]);
});

// Each row gives changes to the callback's query, changes to what the service issues, and a part
// of the expected message. The times are in seconds since 1970: exp 1 is long past and nbf 4e9 is
// decades ahead, and for a token just issued both point to a wrong clock. The padding alone fills
// the limit of 2 ** 20 bytes, so the JSON around it goes over.
test.each<[string, Record<string, string | null>, Account['forged'], string]>([
  ['is declined', { error: 'access_denied' }, {}, 'sign-in was declined'],
  ['names no client', { client_id: null }, {}, 'a different account registration'],
  ['has no code', { code: null }, {}, 'did not complete sign-in'],
  ['comes from another issuer', {}, { claims: { iss: 'https://elsewhere.example' } }, '"iss"'],
  ['is meant for another client', {}, { claims: { aud: 'another' } }, '"aud"'],
  ['seems to have run out', {}, { claims: { exp: 1 } }, 'clock of this computer is wrong'],
  ['seems to come from the future', {}, { claims: { nbf: 4e9 } }, 'clock of this computer is wrong'],
  ['belongs to another attempt', {}, { claims: { nonce: 'another' } }, 'a different ChatGPT account'],
  ['has an empty identity', {}, { answer: { id_token: '' } }, 'did not provide a verified identity'],
  ['has no refresh token', {}, { answer: { refresh_token: '' } }, 'could not complete this connection'],
  ['has another kind of token', {}, { answer: { token_type: 'mac' } }, 'could not complete this connection'],
  ['withholds the plan', {}, { answer: { scope: 'openid email' } }, 'Allow Mivex to use your ChatGPT plan'],
  ['is without end', {}, { answer: { padding: 'x'.repeat(2 ** 20) } }, 'too large'],
])('a sign-in that %s saves nothing, and the next one works', async (_, query, forged, reason) => {
  const student = await openChatGPT();
  student.outside.account.forged = forged;
  const { callback, ended } = await begin(student);
  expect(await shown(changed(callback, query))).toMatch(/^400 Sign-in was not completed/);
  expect(await ended).toContain(reason);
  expect(student.restart().vault.accounts()).toEqual([]);
  await student.signInAs('garam');
});

test('a sign-in that is cancelled while its code is redeemed saves nothing', async () => {
  const { auth, outside, restart } = await openChatGPT();
  // The key set is needed only once the tokens have arrived, so cancelling here comes after the
  // code was exchanged but before anything is saved.
  outside.answerNext('jwks', async ({ url }) => {
    const keys = await (await outside.fetch(url)).text();
    auth.cancel();
    return new Response(keys);
  });
  await expect(auth.connect()).rejects.toThrow('Sign-in cancelled.');
  expect(restart().vault.accounts()).toEqual([]);
});

test('reconnecting as somebody else is refused; a browser that fails gives no token away', async () => {
  const { auth, outside, browser, signInAs } = await openChatGPT();
  const id = await signInAs('garam');
  const before = auth.vault.state;
  // The service now signs in mina, while connect is asked for garam's account.
  outside.account.sub = 'mina';
  await expect(auth.connect(id)).rejects.toThrow('This is a different ChatGPT account.');
  // The browser's error quotes the address it was given, so the message that reaches the student
  // must be a fixed one.
  browser.mockImplementationOnce((url) => Promise.reject(new Error(`Command failed: open ${url}`)));
  await expect(auth.connect(id)).rejects.toEqual(
    expect.objectContaining({ message: 'Could not open your browser.' }),
  );
  expect(auth.vault.state).toEqual(before);
});

test('the ID token is not in the address that the browser is started with, which works once', async () => {
  const { auth, outside, browser, signInAs } = await openChatGPT();
  const id = await signInAs('garam');
  const { idToken } = auth.vault.active().credentials;
  // Catches the address instead of opening it, so that the test can visit it in its own order.
  const started = new Promise<string>((resolve) =>
    browser.mockImplementationOnce(async (url) => resolve(url)),
  );
  const connected = auth.connect(id);
  const address = await started;
  expect(address).not.toContain(idToken);

  const manual = { redirect: 'manual' } as const;
  // An address that is one character short gets a 404 and does not use up the right one, which
  // still works on the next line.
  expect(await shown(address.slice(0, -1), manual)).toBe('404 Not found');
  // With redirects left alone, the real page can be read from the location header.
  const page = (await fetch(address, manual)).headers.get('location') ?? '';
  expect(page).toContain(`id_token_hint=${idToken}`);
  expect(await shown(address, manual)).toBe('404 Not found');
  await outside.signIn(page);
  await connected;
});

describe('an account that is saved already', () => {
  test('is reconnected instead of added', async () => {
    const { auth, pages, signInAs } = await openChatGPT();
    const id = await signInAs('garam');
    const { idToken } = auth.vault.active().credentials;
    await signInAs('mina');
    expect(await signInAs('garam')).toBe(id);
    expect(pages().at(-1)).toMatchObject({
      client_id: id,
      login_hint: 'garam@tarvel.example',
      id_token_hint: idToken,
    });
    // Reconnecting moved garam to the end. The number in a label is the position in the list, so
    // it changed as well.
    expect(auth.vault.accounts().map(({ label }) => label)).toEqual([
      'mina@tarvel.example · 1',
      'garam@tarvel.example · 2',
    ]);
  });

  test('but was made anew under the same e-mail is replaced at the second try', async () => {
    const { auth, signInAs } = await openChatGPT();
    const old = await signInAs('garam');
    // The space and the capitals must not hide that this is the saved e-mail. The new subject is
    // what makes the first try fail.
    const anew = { sub: 'garam-again', email: ' Garam@Tarvel.example' };
    await expect(signInAs('garam', anew)).rejects.toThrow('This is a different ChatGPT account.');
    expect(await signInAs('garam', anew)).not.toBe(old);
    expect(auth.vault.state.registrations).toMatchObject([{ subject: 'garam-again' }]);
  });

  test('is not given up because the student cancelled its reconnection', async () => {
    const { auth, outside, browser, signInAs } = await openChatGPT();
    const id = await signInAs('garam');
    // One call opens two pages: the first sign-in finds that the account is saved, and the second
    // is its reconnection, which is cancelled here.
    browser.mockImplementationOnce(async (url) => void outside.signIn(url));
    browser.mockImplementationOnce(async () => auth.cancel());
    await expect(signInAs('garam')).rejects.toThrow('Sign-in cancelled.');
    expect(await signInAs('garam')).toBe(id);
  });
});

/**
 * Brings an open sign-in to its end, through the callback or without it.
 */
type Ending = (student: OpenChatGPT, callback: URL) => unknown;

const refusedWith =
  (error: unknown): Ending =>
  ({ outside }, callback) => {
    outside.answerNext('oauth/token', refusal(error));
    return fetch(callback);
  };

// The last column tells whether the registered client stays pending. Losing the code or cancelling
// says nothing against the client, so it is kept. After a success it belongs to a saved account,
// and after the other endings it is given up.
test.each<[string, Ending, string, boolean]>([
  ['succeeds', (_, callback) => fetch(callback), 'connected', false],
  ['times out', () => vi.advanceTimersByTime(180_000), 'Sign-in timed out.', false],
  ['is declined', (_, callback) => fetch(changed(callback, { error: 'no' })), 'declined', false],
  ['meets an unknown client', refusedWith('invalid_client'), 'could not complete', false],
  ['loses its code again', refusedWith({ code: 'invalid_grant' }), 'could not complete', true],
  ['is cancelled', ({ auth }) => auth.cancel(), 'Sign-in cancelled.', true],
])('a half-made registration is used again; when that %s', async (_, end, outcome, isKept) => {
  const student = await openChatGPT();
  // The first attempt registers a client but loses its code, which leaves the client pending in
  // the file.
  student.outside.answerNext('oauth/token', refusal('invalid_grant'));
  await expect(student.auth.connect()).rejects.toThrow('could not complete');
  const { pendingClientId } = student.restart().vault.state;

  // Faked before the sign-in begins, so that its time limit is a timer the test can advance. Time
  // also runs on by itself, so real requests are not stalled.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  const { callback, ended } = await begin(student);
  expect(student.pages()[1]).toMatchObject({ client_id: pendingClientId });
  // A known client takes the place of the hint that accompanies a new registration.
  expect(student.pages()[1]).not.toHaveProperty('agent_name_hint');
  await end(student, callback);
  expect(await ended).toContain(outcome);
  expect(student.restart().vault.state.pendingClientId).toBe(isKept ? pendingClientId : undefined);
  await expect(fetch(callback)).rejects.toThrow();
});
