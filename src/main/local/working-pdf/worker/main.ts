import { parentPort } from 'node:worker_threads';
import { toPlain } from '#contracts/failures';
import type { Answer, Call } from './index.ts';
import { tasks } from './versions.ts';

/** A PDF is handed over rather than copied. Small buffers share their memory with others and must stay. */
function handedOver(result: unknown) {
  const bytes = result instanceof Object && 'bytes' in result ? result.bytes : undefined;
  const isLarge = bytes instanceof Uint8Array && bytes.length > Buffer.poolSize;
  return isLarge && bytes.buffer instanceof ArrayBuffer ? [bytes.buffer] : [];
}

parentPort?.on('message', async ({ id, task, input }: Call) => {
  try {
    const result = await tasks[task](input as never);
    parentPort?.postMessage({ id, result } satisfies Answer, handedOver(result));
  } catch (error) {
    parentPort?.postMessage({ id, error: toPlain(error) } satisfies Answer);
  }
});
