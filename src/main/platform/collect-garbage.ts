import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';

/** An idle thread keeps a file's bytes for long, and would still hold them when the next file is read. */
export function collectGarbage(): void {
  setFlagsFromString('--expose-gc');
  runInNewContext('gc()');
}
