import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { onTestFinished, vi } from 'vitest';
import type { ServiceAnswer, ServiceId } from '#contracts/services';
import type { Locale } from '#messages/text';
import { callService } from '../src/main/bridge/services.ts';
import { LocalFiles } from '../src/main/local/files.ts';
import { idleSync } from './local-backend.ts';
import { openChatGPT } from './open-chatgpt.ts';

/** The host's services on a real database, for a student whose ChatGPT account is the stand-in's. */
export async function openServices() {
  const student = await openChatGPT();
  const { database, directory, model, running: requests, outside, signInAs, sentTo, textIndex } = student;
  await signInAs('garam');
  const user_id = database.userId;
  const files = new LocalFiles(join(directory, 'files'), user_id);
  const log = vi.spyOn(console, 'error').mockReturnValue();
  onTestFinished(() => log.mockRestore());

  const sync = idleSync();
  const call = <Id extends ServiceId>(id: Id, data?: unknown, locale: Locale = 'en') =>
    callService({ database, files, model, requests, sync, textIndex }, { id, data, locale }) as Promise<
      ServiceAnswer<Id>
    >;

  function storePdf(bytes: number) {
    const storage_path = `${user_id}/${randomUUID()}.pdf`;
    files.write('documents', storage_path, new Uint8Array(bytes));
    return { user_id, storage_path };
  }

  return {
    database,
    files,
    outside,
    requests,
    textIndex,
    call,
    /** For a call that must succeed. */
    async succeed<Id extends ServiceId>(id: Id, data?: unknown) {
      const answer = await call(id, data);
      if (answer && 'error' in answer) throw new Error(`${answer.error} (${log.mock.lastCall?.[1]})`);
      return answer as Extract<ServiceAnswer<Id>, { ok: true }>;
    },
    /** The bodies of the model's requests so far. */
    asked: () => sentTo('/responses'),
    addLecture: (title: string, page_count: number, bytes = 10) =>
      database.mutate('documents', { ...storePdf(bytes), title, page_count }).id,
    addPaper: (document_id: string, page_count: number, bytes = 10) =>
      database.mutate('past_papers', { ...storePdf(bytes), title: 'Midterm 2025', document_id, page_count })
        .id,
  };
}
