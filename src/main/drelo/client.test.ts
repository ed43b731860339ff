import { setTimeout as pause } from 'node:timers/promises';
import { afterEach, expect, test, vi } from 'vitest';
import { DRELO_ORIGIN, DRELO_STORAGE_HOST } from '#contracts/build-settings';
import { Failure } from '#contracts/failures';
import { sendFile } from '../../../test/stand-ins/lms.ts';
import { brokenAfter } from '../../../test/stand-ins/network.ts';
import { type DownloadProgress, DreloClient } from './client.ts';
import { AUTO_DOWNLOAD_BYTES, allowedDownload, needsManualDownload } from './downloads.ts';

const { message: UNREACHABLE } = new Failure('dreloUnreachable');

vi.mock('node:timers/promises', () => ({ setTimeout: vi.fn(async () => {}) }));
afterEach(() => {
  vi.mocked(pause).mockClear();
  vi.useRealTimers();
});

/** A client whose site gives the same kind of answer to everything. */
function clientOf(answer: (request: Request) => Response | Promise<Response>) {
  const requests: Request[] = [];
  const client = new DreloClient('the-token', new AbortController().signal, async (url, init) => {
    const request = new Request(url, init);
    requests.push(request);
    return answer(request);
  });
  return { client, requests };
}

const status = (code: number, headers = {}, body: string | null = null) =>
  new Response(body, { status: code, headers });
const redirect = (location: string) => status(302, { location });
const waits = () => vi.mocked(pause).mock.calls.map(([milliseconds]) => milliseconds);

test('the token goes to the site and never to where it redirects', async () => {
  const { client, requests } = clientOf(({ url }) =>
    url.startsWith(DRELO_ORIGIN)
      ? redirect(`https://${DRELO_STORAGE_HOST}/api/v1/1`)
      : new Response('slides'),
  );
  expect(String(await client.download('/files/1/download'))).toBe('slides');
  expect(requests.map(({ headers }) => headers.get('authorization'))).toEqual(['Bearer the-token', null]);

  await expect(client.json('/api/v1/files/1')).rejects.toThrow(
    `Drelo returned an unsupported source address (https://${DRELO_STORAGE_HOST}).`,
  );
  expect(requests).toHaveLength(3);
});

test('the site may send a download to any public host, but a link in a text leads only to known ones', async () => {
  const school = 'https://files-of-school.example/1';
  const { client, requests } = clientOf(({ url }) =>
    url.startsWith(DRELO_ORIGIN) ? redirect(school) : new Response('slides'),
  );
  expect(String(await client.download('/files/1/download?verifier=a'))).toBe('slides');
  expect(requests.map(({ url, headers }) => [url, headers.get('authorization')])).toEqual([
    // So that the site doesn't count it as a visit.
    [`${DRELO_ORIGIN}/files/1/download?verifier=a&preview=1`, 'Bearer the-token'],
    [school, null],
  ]);
  await expect(client.download(school)).rejects.toThrow('unsupported source address');
  expect(requests).toHaveLength(2);
});

test('a storage on the site’s own host gets its address as it was signed', async () => {
  const signed = `${DRELO_ORIGIN}/storage/files/1?name=a%20b~c&signature=d`;
  const { client, requests } = clientOf(({ url }) =>
    url.includes('/storage/') ? new Response('slides') : redirect(signed),
  );
  expect(String(await client.download('/files/1/download'))).toBe('slides');
  expect(requests.at(-1)?.url).toBe(signed);
});

test.each([
  'https://localhost/1',
  'https://127.0.0.1/1',
  'https://[::1]/1',
  'https://2130706433/1',
  'https://printer.local/1',
  'http://files-of-school.example/1',
])('the site may not send a download to %s', async (address) => {
  const { client, requests } = clientOf(() => redirect(address));
  await expect(client.download('/files/1/download')).rejects.toThrow('unsupported source address');
  expect(requests).toHaveLength(1);
});

test.each<[string, () => Response, string]>([
  [
    'refuses the token',
    () => status(401),
    'Drelo did not accept your API token. Paste a new token to reconnect.',
  ],
  ['forbids', () => status(403, {}, 'unauthorized'), 'Drelo does not allow access to this material.'],
  ['throttles', () => status(403, {}, '403 Forbidden (Rate Limit Exceeded)'), 'Drelo is busy.'],
  ['is down', () => status(503), 'Drelo could not complete this request (503).'],
  ['sends a sign-in page', () => new Response('<!doctype html>'), 'something other than course data'],
  ['leads to a sign-in page', () => redirect('/login'), 'unsupported source address'],
  ['redirects nowhere', () => status(302), 'Drelo returned an incomplete redirect.'],
  ['redirects in a circle', () => redirect('/api/v1/courses'), 'Drelo redirected too many times.'],
  ['answers nothing', () => status(204), 'Drelo returned an empty response.'],
  ['leaves out an id', () => Response.json([{ name: 'Poetry' }]), 'Missing Drelo item ID'],
  [
    'repeats a page',
    () => status(200, { link: '</api/v1/courses>; rel="next"' }, '[]'),
    'Drelo pagination could not finish.',
  ],
  [
    'names another site as the next page',
    () => status(200, { link: '<https://evil.example/api/v1/courses>; rel="next"' }, '[]'),
    'unsupported source address (https://evil.example)',
  ],
])('a site that %s', async (_, answer, message) => {
  await expect(clientOf(answer).client.list('/api/v1/courses')).rejects.toThrow(message);
});

test('a 401 inside a course is no reason to reconnect', async () => {
  const refused = clientOf(() => status(401)).client.list('/api/v1/courses/1/files');
  await expect(refused).rejects.toMatchObject({ status: 401, requiresReconnect: false });
});

test.each([
  [{}, [1000, 2000]],
  [{ 'retry-after': '120' }, [30_000, 30_000]],
  [{ 'retry-after': 'tomorrow' }, [1000, 2000]],
])('a busy site that says %o is asked twice more', async (headers, expected) => {
  const { client, requests } = clientOf(() =>
    requests.length < 3 ? status(429, headers) : Response.json({ id: 1 }),
  );
  expect(await client.json('/api/v1/files/1')).toEqual({ id: 1 });
  expect(waits()).toEqual(expected);
});

test('a silent site is given up after a minute', async () => {
  vi.useFakeTimers();
  const { client } = clientOf(
    ({ signal }) => new Promise((_, reject) => signal.addEventListener('abort', reject)),
  );
  const givenUp = expect(client.json('/api/v1/files/1')).rejects.toThrow(UNREACHABLE);
  await vi.advanceTimersByTimeAsync(60_000);
  await givenUp;
});

test('a storage that can’t be reached holds up a hundred files for three minutes, and nothing else', async () => {
  vi.useFakeTimers();
  const { client, requests } = clientOf(({ url }) => {
    if (url.startsWith(`${DRELO_ORIGIN}/api/`)) return Response.json({ id: 1 });
    if (url.startsWith(DRELO_ORIGIN)) return redirect('https://files-of-school.example/1');
    return new Promise((_, reject) => setTimeout(reject, 10_000, new Error('Connect Timeout Error')));
  });
  const downloadAll = async () => {
    for (let id = 1; id <= 100; id++)
      await expect(client.download(`/files/${id}/download`)).rejects.toThrow(UNREACHABLE);
    return 'ended';
  };
  const ended = downloadAll();
  await vi.advanceTimersByTimeAsync(3 * 60_000);
  expect(await Promise.race([ended, 'still waiting'])).toBe('ended');
  expect(requests.filter(({ url }) => url.includes('school'))).toHaveLength(18);
  expect(await client.json('/api/v1/files/1')).toEqual({ id: 1 });
});

test('a site that answers is there, though its last files have been waited for in vain', async () => {
  vi.useFakeTimers();
  const { client } = clientOf(({ url }) => {
    if (url.startsWith(`${DRELO_ORIGIN}/api/`)) return Response.json({ id: 1 });
    return new Promise((_, reject) => setTimeout(reject, 60_000, new Error('Headers Timeout Error')));
  });
  for (let id = 1; id <= 4; id++) {
    const givenUp = expect(client.download(`/files/${id}/download`)).rejects.toThrow(UNREACHABLE);
    await vi.advanceTimersByTimeAsync(60_000);
    await givenUp;
  }
  await client.checkSite();
});

test('a site is gone when its last answer breaks off and no other comes', async () => {
  const { client, requests } = clientOf(() =>
    requests.length === 1 ? brokenAfter(Response.json({ id: 1 }), 6) : Promise.reject(new TypeError()),
  );
  await expect(client.json('/api/v1/courses/1')).rejects.toThrow(UNREACHABLE);
  await expect(client.checkSite()).rejects.toThrow(UNREACHABLE);
});

test.each([
  ['a download that takes five minutes arrives', 30_000, 10, 'resolves'],
  ['one that falls silent half-way is given up', 61_000, 10, 'rejects'],
  ['one that never ends is given up too', 50_000, 1000, 'rejects'],
] as const)('%s', async (_, milliseconds, pieces, end) => {
  vi.useFakeTimers();
  const { client } = clientOf(({ signal }) => {
    let sent = 0;
    const body = new ReadableStream({
      start: (stream) => signal.addEventListener('abort', () => stream.error(signal.reason)),
      pull: (stream) =>
        new Promise<void>((resolve) =>
          setTimeout(() => {
            if (signal.aborted) return;
            if (++sent > pieces) stream.close();
            else stream.enqueue(new Uint8Array(1));
            resolve();
          }, milliseconds),
        ),
    });
    return new Response(body);
  });
  const outcome = client.download('/files/1/download').then(
    () => 'resolves',
    () => 'rejects',
  );
  await vi.advanceTimersByTimeAsync(20 * 60_000);
  expect(await Promise.race([outcome, 'still waiting'])).toBe(end);
});

test('a download that breaks off goes on where it stopped, if the file is still the same', async () => {
  const slides = new TextEncoder().encode('all the slides of the term');
  const ranges: (string | null)[] = [];
  const breakingAt = (length: number) =>
    clientOf((request) => {
      ranges.push(request.headers.get('range'));
      const answer = sendFile(request, slides);
      return brokenAfter(answer, length);
    }).client;
  expect(String(await breakingAt(10).download('/files/1/download'))).toBe(String(Buffer.from(slides)));
  expect(ranges).toEqual([null, 'bytes=10-', 'bytes=20-']);

  // The next pass has another client.
  const progress: DownloadProgress = { begun: { received: Buffer.from('all the '), etag: '"another file"' } };
  expect(String(await breakingAt(100).download('/files/1/download', 100, progress))).toBe(
    String(Buffer.from(slides)),
  );
});

test('a download ends at its limit, announced or not', async () => {
  const endless = () => new Response(new ReadableStream({ pull: (body) => body.enqueue(new Uint8Array(4)) }));
  const download = (answer: () => Response) => clientOf(answer).client.download('/files/1', 10);
  await expect(download(() => status(200, { 'content-length': '30' }, ''))).rejects.toMatchObject({
    sizeBytes: 30,
  });
  await expect(download(endless)).rejects.toThrow('This file is too large to download here.');
  expect(await download(() => new Response('ten bytes!'))).toHaveLength(10);
});

test.each([
  ['https://school.example/files/1', true],
  ['https://bucket.s3.amazonaws.com/1', true],
  ['https://notamazonaws.com/1', false],
  ['https://amazonaws.com.evil.example/1', false],
  ['http://bucket.amazonaws.com/1', false],
  ['https://bucket.amazonaws.com:8443/1', false],
  ['https://me@school.example/1', false],
])('downloading from %s: %s', (address, isAllowed) => {
  expect(allowedDownload(new URL(address), 'https://school.example')).toBe(isAllowed);
});

test.each([
  ['Week 1.pdf', 'application/pdf', AUTO_DOWNLOAD_BYTES - 1, false],
  ['Week 1.pdf', 'application/pdf', AUTO_DOWNLOAD_BYTES, true],
  ['Week 1.pdf', 'application/pdf', undefined, true],
  ['Week 1.MP4 ', '', 1000, true],
  ['Week 1', 'Video/mp4', 1000, true],
])('%s (%s, %s bytes) waits for the student: %s', (title, mime, sizeBytes, waits) => {
  expect(needsManualDownload({ title, mime, sizeBytes })).toBe(waits);
});
