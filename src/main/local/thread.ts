import { once } from 'node:events';
import { Worker } from 'node:worker_threads';

/** What a hostile text makes of it ends the thread, not the host. */
const MOST_MEMORY_MB = 1024;

/**
 * Has a thread of its own do one piece of work on a text or file from outside, which would hold up the student's saves.
 * The script posts its result. Fails with its failure, or with `tooSlow` when the time is up.
 */
export async function inThread<Result>(
  script: URL,
  workerData: unknown,
  { limitMs, tooSlow, signal }: { limitMs: number; tooSlow: Error; signal?: AbortSignal | undefined },
): Promise<Result> {
  const thread = new Worker(script, {
    workerData,
    resourceLimits: { maxOldGenerationSizeMb: MOST_MEMORY_MB },
  });
  // Stays when the wait is cancelled: a failure that nobody hears would end the host.
  thread.on('error', () => {});
  const limit = AbortSignal.timeout(limitMs);
  try {
    const [result] = await once(thread, 'message', {
      signal: signal ? AbortSignal.any([signal, limit]) : limit,
    });
    return result;
  } catch (cause) {
    throw limit.aborted ? tooSlow : cause;
  } finally {
    void thread.terminate();
  }
}
