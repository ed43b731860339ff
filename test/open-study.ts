import type { StudyStreamEvent } from '#contracts/notes';
import { localHttp } from '../src/main/bridge/index.ts';
import { openChatGPT } from './open-chatgpt.ts';
import { eventStream, eventsOf } from './stand-ins/model.ts';

/** The study routes of a signed-in student who has one lecture of three pages. */
export async function openStudyRoutes() {
  const student = await openChatGPT({ renderPdf: async () => ['data:image/jpeg;base64,AA'] });
  await student.signInAs('garam');
  const { files, outside } = student;
  const { id: documentId, storage_path } = student.addDocument();
  files.write('documents', storage_path, Buffer.from('%PDF'));
  const send = (path: string, body: unknown) =>
    localHttp(
      student,
      new Request(`mivex://app${path}`, {
        method: 'POST',
        body: typeof body === 'string' ? body : JSON.stringify(body),
      }),
      student.running.begin().context,
    ) as Promise<Response>;

  return {
    ...student,
    documentId,
    send,
    /** The status, and each line of the answer. */
    async post(path: string, body: unknown) {
      const response = await send(path, body);
      const lines = (await response.text()).trim().split('\n');
      return { status: response.status, lines: lines.map((line): StudyStreamEvent => JSON.parse(line)) };
    },
    /** Stores the picture of a page, and returns its path. */
    picture(page: number): string {
      const path = `${files.userId}/${documentId}/page-${page}.jpg`;
      files.write('slides', path, Buffer.from(`ink ${page}`), { upsert: true });
      return path;
    },
    /** `meanwhile` runs after the model was asked and before it answers. */
    willAnswer(text: string, meanwhile?: () => unknown) {
      outside.answerNext('/responses', async () => {
        await meanwhile?.();
        return eventStream(eventsOf(text));
      });
    },
    asked: () => student.sentTo('/responses').map((body) => JSON.parse(body)),
  };
}
