import * as z from 'zod/mini';
import { type Channel, requests } from '#contracts/bridge';
import { Failure, fromPlain, toPlain } from '#contracts/failures';
import { checked } from '../local/checked.ts';
import { updateWork } from '../updates/index.ts';
import type { Handlers } from './handlers.ts';

/** An update restart waits until no request is running. These are part of the restart, so they don't count. */
const uncounted: Channel[] = [
  'app:update-check',
  'app:update-download',
  'app:update-restart',
  'app:close-ready',
];

/** A page of handwriting is tens of thousands of points. Compiled, their check takes a tenth of the time. */
const checks = { ...requests, 'pdf:request': { schema: z.compile(requests['pdf:request'].schema) } };

const isChannel = (name: string): name is Channel => Object.hasOwn(requests, name);

/** Answers the page's requests: checks each against its schema, and counts it as work in flight. */
export function answerRequests(handlers: Handlers, restart: { readonly installing: boolean }) {
  function answer(channel: string, value: unknown) {
    const handler = isChannel(channel) && handlers[channel];
    if (!handler) throw new Error('Unknown request.');
    const run = () => {
      const request = checked<z.ZodMiniType>(checks[channel].schema, value) as { action: never };
      const work: (request: never) => unknown =
        typeof handler === 'function' ? handler : handler[request.action];
      return work(request as never);
    };
    if (uncounted.includes(channel)) return run();
    if (restart.installing) throw new Failure('updateInstalling');
    return updateWork.track<unknown>(run);
  }

  return async (channel: string, value: unknown): Promise<unknown> => {
    try {
      return await answer(channel, value);
    } catch (error) {
      throw fromPlain(toPlain(error), error); // only its message, code and detail cross the bridge
    }
  };
}
