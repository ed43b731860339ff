import { createHash, hash } from 'node:crypto';
import { setImmediate as nextTurn } from 'node:timers/promises';

const BYTES_PER_TURN = 2 ** 21;

/** SHA-256, in lowercase hexadecimal. */
export const digest = (content: string | Uint8Array) => hash('sha256', content);

export const digestJson = (value: unknown) => digest(JSON.stringify(value));

/** As `digest`, for a file so large that the host must go on meanwhile. */
export async function digestInTurns(bytes: Uint8Array): Promise<string> {
  const parts = createHash('sha256');
  for (let start = 0; start < bytes.length; start += BYTES_PER_TURN) {
    parts.update(bytes.subarray(start, start + BYTES_PER_TURN));
    await nextTurn();
  }
  return parts.digest('hex');
}
