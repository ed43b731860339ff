import { randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import {
  type CourseNews,
  calendarExtractor,
  DreloStore,
  DreloSync,
  DreloToken,
} from '../src/main/drelo/index.ts';
import type { MaterialParts } from '../src/main/drelo/materials/index.ts';
import { checked } from '../src/main/local/checked.ts';
import { LocalDatabase } from '../src/main/local/database/index.ts';
import { LocalFiles } from '../src/main/local/files.ts';
import { bootstrapLocal } from '../src/main/local/legacy/index.ts';
import { WorkingPdf } from '../src/main/local/working-pdf/index.ts';
import { openSecrets } from '../src/main/platform/chromium/secrets.ts';
import { courseEvents } from './stand-ins/answers/events.ts';
import { openOutsideWorld } from './stand-ins/index.ts';

export const TOKEN = 'the-token-of-garam';

export type Readers = Pick<MaterialParts, 'parser' | 'office' | 'keepText'>;

/** Take every file for one empty page, so that tests of other things need no browser. */
const onePage = async (bytes: Uint8Array) => ({ bytes: bytes.slice(), pageCount: 1, text: '' });
const blindReaders: Readers = {
  parser: {
    version: '1',
    extractPdf: async () => ({ text: '', pages: 1 }),
    withPdf: () => Promise.reject(new Error('This test has no PDF parser.')),
  },
  office: { convertOfficePdf: onePage, convertPresentation: onePage },
};

/** The sync engine on a real database, against the stand-in LMS, without a window. */
export async function openSync({
  changed = () => {},
  now = new Date(),
  readers = blindReaders,
  catalog = false,
} = {}) {
  const userData = mkdtempSync(join(tmpdir(), 'mivex-sync-'));
  const outside = await openOutsideWorld({ now, catalog });
  const database = new LocalDatabase(userData);
  const files = new LocalFiles(join(userData, 'files'), database.userId);
  const workingPdf = new WorkingPdf(database, files);
  bootstrapLocal(database, files, userData);
  const machine = { isKeychainLocked: false, chatgptAccount: null as string | null };
  /** Answers in the model's place, and keeps what it was asked. */
  const model = {
    prompts: [] as string[],
    answer: (prompt: string): unknown => ({ events: courseEvents(prompt, now) }),
  };
  const news: CourseNews = { announcement() {}, deadlines() {} };
  const key = randomBytes(32);
  const start = () =>
    new DreloSync({
      store: new DreloStore(database),
      files,
      workingPdf,
      ...readers,
      token: new DreloToken(userData, {
        ...openSecrets(key),
        available: () => !machine.isKeychainLocked,
      }),
      fetch: outside.fetch,
      changed,
      calendarAccount: () => machine.chatgptAccount,
      extractCalendar: calendarExtractor({
        withModel: (_, action) => action(),
        async generateObject({ schema, prompt = '' }) {
          model.prompts.push(prompt);
          const object = checked(schema, await model.answer(prompt));
          return { object, usage: { inputTokens: 0, outputTokens: 0 }, response: { modelId: 'stand-in' } };
        },
      }),
      notifications: news,
    });
  let sync = start();

  /** Returns the state after a whole pass. */
  async function pass() {
    sync.start(true);
    await sync.idle();
    return sync.snapshot();
  }

  return {
    get sync() {
      return sync;
    },
    userData,
    outside,
    database,
    files,
    workingPdf,
    machine,
    model,
    news,
    pass,
    /** Connects, chooses the site's first courses and waits until they are in step. */
    async enrol(count = 1) {
      const { courses } = await sync.connect(TOKEN);
      await sync.select(courses.slice(0, count).map(({ remoteId }) => remoteId));
      return pass();
    },
    /** As the next start of the program. */
    async restart() {
      await sync.stop();
      sync = start();
    },
    async [Symbol.asyncDispose]() {
      await sync.stop();
      await workingPdf.close();
      database.close();
      outside.close();
      rmSync(userData, { recursive: true });
    },
  };
}
