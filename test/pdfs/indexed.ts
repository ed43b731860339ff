import { TextIndex } from '../../src/main/assistant/index.ts';
import type { openStore } from './store.ts';

/** A student's lectures were indexed long ago. Without this, that work would be measured with everything else. */
export function countAsIndexed({ database, files }: ReturnType<typeof openStore>): Promise<void> {
  const parser = { version: '1', extractPdf: async () => ({ text: '', pages: 1 }) };
  const office = { readText: async () => '' };
  return new TextIndex({ database, files, parser, office, store: { sources: () => [] } }).warm();
}
