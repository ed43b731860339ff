import { createLocalClient, dataOf } from '#contracts/local-client';
import type { LocalQuery } from '#contracts/local-query';
import { mivexLocal } from './bridge.ts';
import { announce } from './events.ts';

const libraryTables = ['courses', 'folders', 'documents'];

async function execute(query: LocalQuery) {
  const result = await mivexLocal().query(query);
  const hasWritten = !result.error && query.action !== 'select';
  if (hasWritten && libraryTables.includes(query.table)) announce('desktop:library-changed');
  return result;
}

export const localClient = createLocalClient(
  execute,
  (request) => mivexLocal().files(request),
  () => '',
  () => Promise.reject(new Error('Unavailable local transaction')),
);

/** The bytes of a stored PDF. */
export const downloadPdf = (path: string) => dataOf(localClient.storage.from('documents').download(path));
