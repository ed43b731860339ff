// Tells the model's stand-in how to answer its next requests.

import { latch } from './latch.ts';
import { answerRequest, type ModelRequest } from './stand-ins/answers/index.ts';
import type { openOutsideWorld } from './stand-ins/index.ts';
import { eventStream, eventsOf } from './stand-ins/model.ts';

type Outside = Awaited<ReturnType<typeof openOutsideWorld>>;

const address = '/v1/responses';

/** `change` gets the JSON that the stand-in would answer, and may take its time. A text is sent as it is. */
export function changeNextAnswer<Answer>(
  outside: Outside,
  change: (answer: Answer, request: ModelRequest) => unknown = (answer) => answer,
): void {
  outside.answerNext(address, async (sent) => {
    const request = (await sent.json()) as ModelRequest;
    const answer = await change(JSON.parse(answerRequest(request, new Date())), request);
    return eventStream(eventsOf(typeof answer === 'string' ? answer : JSON.stringify(answer)));
  });
}

export const refuseNextRequest = (outside: Outside, status: number) =>
  outside.answerNext(address, () => new Response(null, { status }));

export const breakNextStream = (outside: Outside) =>
  outside.answerNext(address, () => eventStream(eventsOf('{"cards": [').slice(0, 2)));

/** The next answer waits until it is released. `asked` gets the request, as JSON, when it has arrived. */
export function holdNextAnswer(outside: Outside) {
  const { opened: released, open: release } = latch();
  const asked = new Promise<string>((resolve) =>
    changeNextAnswer(outside, (answer, request) => {
      resolve(JSON.stringify(request));
      return released.then(() => answer);
    }),
  );
  return { asked, release };
}

/** The model writes half of its next answer and waits. Then it ends the answer, or the connection breaks. */
export function stallNextAnswer(outside: Outside) {
  let goOn = (_: 'end' | 'break') => {};
  const outcome = new Promise<'end' | 'break'>((resolve) => {
    goOn = resolve;
  });
  const asked = new Promise<void>((resolve) =>
    outside.answerNext(address, async (request) => {
      const events = eventsOf(answerRequest((await request.json()) as ModelRequest, new Date()));
      resolve();
      async function* stalling() {
        yield* events.splice(0, events.length / 2);
        if ((await outcome) === 'break') throw new Error('The connection is gone.');
        yield* events;
      }
      return eventStream(stalling());
    }),
  );
  return { asked, end: () => goOn('end'), breakOff: () => goOn('break') };
}
