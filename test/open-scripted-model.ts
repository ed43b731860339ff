import { LocalFiles } from '../src/main/local/files.ts';
import { openChatGPT } from './open-chatgpt.ts';
import { openSources } from './open-sources.ts';
import type { ModelRequest } from './stand-ins/answers/index.ts';
import { eventStream, eventsOf } from './stand-ins/model.ts';

/** A function runs while the model is thinking. */
type Reply = object | (() => object | Promise<object>);

/** A hand-filled library behind the real model gateway, whose model says what the test tells it to. */
export async function openScriptedModel() {
  const { directory, database, model, outside, running, signInAs, sentTo } = await openChatGPT();
  await signInAs('garam');
  const library = openSources({ database, files: new LocalFiles(`${directory}/files`, database.userId) });
  return {
    ...library,
    parts: { ...library.parts, model },
    requests: running,
    willReply(...replies: Reply[]) {
      for (const reply of replies) {
        outside.answerNext('/responses', async () =>
          eventStream(eventsOf(JSON.stringify(typeof reply === 'function' ? await reply() : reply))),
        );
      }
    },
    /** What the model was told in each call: the instructions, the JSON input, and the labels and pictures behind it. */
    calls: () =>
      sentTo('/responses').map((body) => {
        const { instructions, input }: ModelRequest = JSON.parse(body);
        const content = input[0]?.content ?? [];
        const parts =
          typeof content === 'string'
            ? [content]
            : content.map((part) => part.text ?? part.image_url ?? 'PDF');
        return { instructions, input: JSON.parse(parts[0] ?? ''), attached: parts.slice(1) };
      }),
  };
}
