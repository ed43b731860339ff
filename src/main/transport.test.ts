import { createServer } from 'node:http';
import { text } from 'node:stream/consumers';
import { gzipSync } from 'node:zlib';
import { afterAll, expect, test, vi } from 'vitest';
import { listenLocally } from './platform/chromium/local-port.ts';
import { isPublicAddress, openTransport, transport } from './transport.ts';

const server = createServer(async (request, answer) => {
  if (request.url === '/moved') answer.writeHead(302, { location: '/echo' }).end();
  else if (request.url === '/silent') answer.flushHeaders();
  else answer.writeHead(200, { 'content-encoding': 'gzip' }).end(gzipSync(await text(request)));
});
const origin = `http://127.0.0.1:${await listenLocally(server)}`;
afterAll(() => server.close().closeAllConnections());

test('a body goes out and its packed answer is read', async () => {
  const answer = await transport(`${origin}/echo`, { method: 'POST', body: '강의' });
  expect(await answer.text()).toBe('강의');
});

test('a redirect is handed to the caller, even one who forgot to ask for that', async () => {
  const answer = await transport(`${origin}/moved`, { redirect: 'follow' });
  expect([answer.status, answer.headers.get('location')]).toEqual([302, '/echo']);
});

test('a silent answer ends when its caller gives up', async () => {
  const caller = new AbortController();
  const body = (await transport(`${origin}/silent`, { signal: caller.signal })).text();
  caller.abort();
  await expect(body).rejects.toThrow('aborted');
});

test('a public name that leads into this machine or its network is refused, and may not change its answer', async () => {
  const answers = ['127.0.0.1', '10.0.0.8', '192.168.0.1', '::1', 'fd00::1', 'fe80::1', '::ffff:127.0.0.1'];
  const asked = vi.fn((_: string, __: object, answer: (error: null, found: object[]) => void) =>
    answer(null, [{ address: answers[asked.mock.calls.length - 1] ?? '127.0.0.1', family: 4 }]),
  );
  const careful = openTransport({ lookup: asked as never });
  const address = origin.replace('127.0.0.1', 'files-of-school.example');
  for (const _ of answers) {
    await expect(careful(`${address}/echo`, { publicOnly: true })).rejects.toMatchObject({
      cause: { code: 'addressNotPublic' },
    });
  }
  expect(asked).toHaveBeenCalledTimes(answers.length);
  // The site that the student has chosen may lie in the university's own network.
  expect((await careful(`${address}/echo`)).status).toBe(200);
});

test.each([
  ['93.184.216.34', true],
  ['2404:6800:4004::200e', true],
  ['64:ff9b::5db8:d822', true],
  ['64:ff9b::a00:1', false],
  ['2002:7f00:1::', false],
  ['169.254.169.254', false],
  ['0.0.0.0', false],
  ['172.31.0.1', false],
])('%s is on the public internet: %s', (address, isPublic) => {
  expect(isPublicAddress(address)).toBe(isPublic);
});
