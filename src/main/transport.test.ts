import { createServer } from 'node:http';
import { text } from 'node:stream/consumers';
import { gzipSync } from 'node:zlib';
import { afterAll, expect, test } from 'vitest';
import { listenLocally } from './platform/chromium/local-port.ts';
import { transport } from './transport.ts';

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
