import { expect, test } from 'vitest';
import { Line } from './line.ts';
import type { Frame, ToHost, ToPage } from './wire.ts';

/** Carries so many frames, each way in turn; the rest is lost with the socket. */
function connect(page: Line<ToHost, ToPage>, host: Line<ToPage, ToHost>, frames: number) {
  const [up, down]: [Frame[], Frame[]] = [[], []];
  const ways = [
    { onTheWay: down, arrive: page.attach((frame) => up.push(frame)) },
    { onTheWay: up, arrive: host.attach((frame) => down.push(frame)) },
  ];
  for (let turn = 0; turn < frames; turn++) {
    const way = ways[turn % 2];
    const frame = way?.onTheWay.shift();
    if (frame) way?.arrive(frame);
  }
  page.detach();
}

test('wherever a socket breaks, each request is carried out once and answered once', () => {
  for (let cut = 0; cut < 20; cut++) {
    const [asked, answers]: [ToHost[], ToPage[]] = [[], []];
    const page = new Line<ToHost, ToPage>((message) => answers.push(message));
    const host = new Line<ToPage, ToHost>((message) => {
      asked.push(message);
      if (message.kind === 'request') host.send({ kind: 'answer', id: message.id, value: message.value });
    });
    const requests = [1, 2, 3].map((id) => ({ id, value: { png: Uint8Array.of(id) } }));
    for (const request of requests) {
      page.send({ kind: 'request', channel: 'save', ...request });
      connect(page, host, cut);
    }
    connect(page, host, 100);
    expect(asked).toMatchObject(requests);
    expect(answers).toMatchObject(requests);
  }
});
