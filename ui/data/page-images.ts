import { dataOf } from '#contracts/local-client';
import { localClient } from './client.ts';

export async function storePageImage(path: string, jpeg: Uint8Array<ArrayBuffer>): Promise<void> {
  await dataOf(localClient.storage.from('slides').upload(path, jpeg, { upsert: true }));
}
