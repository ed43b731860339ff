import { parentPort } from 'node:worker_threads';
import { type FailureCode, toPlain } from '#contracts/failures';
import type { Answer, Call } from './index.ts';
import { tasks } from './versions.ts';

/** A PDF is handed over rather than copied. Small buffers share their memory with others and must stay. */
function handedOver(result: unknown) {
  const bytes = result instanceof Object && 'bytes' in result ? result.bytes : undefined;
  const isLarge = bytes instanceof Uint8Array && bytes.length > Buffer.poolSize;
  return isLarge && bytes.buffer instanceof ArrayBuffer ? [bytes.buffer] : [];
}

parentPort?.on('message', async ({ task, input }: Call) => {
  try {
    const result = await tasks[task](input as never);
    parentPort?.postMessage({ result } satisfies Answer, handedOver(result));
  } catch (error) {
    // What the table doesn't know is in the words of a library, or meant for us.
    const code: FailureCode = task === 'stamp' ? 'pdfNotMarked' : 'pdfEngineFailed';
    parentPort?.postMessage({ error: { code, ...toPlain(error) } } satisfies Answer);
  }
});
