import { randomBytes, randomUUID } from 'node:crypto';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { PDFDocument } from '@cantoo/pdf-lib';
import type { AssistantAnswerRecord, AssistantScope, AssistantTurnRecord } from '#contracts/assistant';
import type { Row } from '#contracts/tables';
import type { AssistantQuestion } from '../src/main/assistant/parts.ts';
import { assistantAppFacts, TextIndex } from '../src/main/assistant/sources/index.ts';
import { answerWithTools } from '../src/main/assistant/turn/index.ts';
import { ChatGPTAccess } from '../src/main/chatgpt/index.ts';
import type { PdfParser } from '../src/main/local/parser/index.ts';
import { openModel } from '../src/main/model/index.ts';
import { openSecrets } from '../src/main/platform/chromium/secrets.ts';
import { openSync } from './open-sync.ts';
import { bytesOf } from './pdfs/bytes-of.ts';
import { pageTextsOf } from './pdfs/other-reader.ts';
import { type AssistantStep, assistantStep } from './stand-ins/answers/assistant/index.ts';
import { answerRequest, type ModelRequest } from './stand-ins/answers/index.ts';
import { eventStream, eventsOf } from './stand-ins/model.ts';

/** Reads real PDFs without a browser, but draws none: a page's picture only tells how many marks are on it. */
const parser: PdfParser = {
  version: '1',
  async extractPdf(pdf, { withPageImages, overlays }) {
    const texts = pageTextsOf(await bytesOf(pdf));
    const picture = (index: number) => `data:image/jpeg;strokes=${overlays?.[index]?.strokes.length ?? 0},`;
    return {
      text: texts.map((text, index) => `\n[Page ${index + 1}]\n${text}\n`).join(''),
      pages: texts.length,
      pageImages: withPageImages ? texts.map((_, index) => picture(index)) : undefined,
    };
  },
  async withPdf(bytes, _signal, work) {
    const whole = await PDFDocument.load(bytes);
    return work({
      pageCount: whole.getPageCount(),
      async copyPages(pages) {
        const excerpt = await PDFDocument.create();
        const indexes = pages.map((page) => page - 1);
        for (const page of await excerpt.copyPages(whole, indexes)) excerpt.addPage(page);
        return excerpt.save();
      },
    });
  },
};

/** Whatever they hold. */
const readText = async (_bytes: Uint8Array, filename: string) => `The words of ${filename}.`;

const noOffice = () => Promise.reject(new Error('This test converts nothing.'));

export interface ModelCall {
  step: AssistantStep | undefined;
  instructions: string;
  // biome-ignore lint/suspicious/noExplicitAny: each step has an input of its own
  input: any;
  /** What follows the input: labels, pictures as their addresses, and "PDF". */
  attached: string[];
  /** What the stand-in wrote. */
  output?: string;
}

/** In place of the stand-in's own: members that replace those of its answer, or a whole response. */
type Reply = object | Response | ((call: ModelCall) => object | Response);

function callOf({ instructions = '', input: [message], text }: ModelRequest): ModelCall {
  const content = message?.content ?? '';
  const [input = '', ...attached] =
    typeof content === 'string' ? [content] : content.map((part) => part.text ?? part.image_url ?? 'PDF');
  return {
    step: text && assistantStep(text.format.schema),
    instructions,
    input: JSON.parse(input),
    attached,
  };
}

/** A `fetch` that keeps each call of the model, and gives the replies planned for its step. */
function watchModel(network: typeof fetch) {
  const calls: ModelCall[] = [];
  const replies = new Map<AssistantStep | undefined, Reply[]>();

  const send: typeof fetch = async (url, init) => {
    if (!String(url).endsWith('/responses')) return network(url, init);
    const request = (await new Response(init?.body).json()) as ModelRequest;
    await nextTurn(); // an answer from the network never arrives in the same turn of the event loop
    const call = callOf(request);
    calls.push(call);
    const planned = replies.get(call.step)?.shift();
    const reply = typeof planned === 'function' ? planned(call) : planned;
    if (reply instanceof Response) return reply;
    call.output = JSON.stringify({ ...JSON.parse(answerRequest(request, new Date())), ...reply });
    return eventStream(eventsOf(call.output));
  };
  return { calls, replies, send };
}

/** The part of a plan that says which courses a question is about. */
export const about = (relation: string, ...referencedCourseIds: string[]) => ({
  courseContext: { relation, referencedCourseIds },
});

/** The names of the cited files and records, each once. */
export const titlesOf = ({ citations }: AssistantAnswerRecord) => [
  ...new Set(citations.map(({ title }) => title.split(' / ').at(-1))),
];

/** The course assistant on three synced courses, with the real model gateway and the stand-in model. */
export async function openAssistant() {
  const office = { convertOfficePdf: noOffice, convertPresentation: noOffice };
  const student = await openSync({ readers: { parser, office } });
  const { database, files, outside, userData } = student;
  const { calls, replies, send } = watchModel(outside.fetch);
  const key = randomBytes(32);
  const system = {
    secrets: openSecrets(key),
    openExternal: async (url: string) => void outside.signIn(url),
  };
  const chatGPT = new ChatGPTAccess(userData, system, send);
  await Promise.all([chatGPT.authService().connect(), student.enrol(3)]);

  const model = openModel({ chatGPT, database, renderPdf: async () => undefined });
  const { store } = student.sync;
  const parts = {
    database,
    files,
    store,
    parser,
    model,
    textIndex: new TextIndex({ database, files, store, parser, office: { readText } }),
  };
  const courseId = (title: string) => database.rows('courses', 'WHERE title = ?', [title])[0]?.id ?? '';
  const signals = courseId('Signals and Systems');
  const term = assistantAppFacts(parts, { kind: 'course', id: signals }).semester ?? '';

  /** A new conversation. What the model was asked, and was told to reply, is forgotten. */
  function chat(scope: AssistantScope = { kind: 'semester', term }) {
    calls.length = 0;
    replies.clear();
    const turns: AssistantTurnRecord[] = [];
    const shown: string[] = [];
    const reports: string[] = [];
    async function ask(question: string, more: Partial<AssistantQuestion> = {}) {
      const reply = await answerWithTools(parts, {
        scope,
        question,
        locale: 'en',
        signal: new AbortController().signal,
        turns,
        onText: (text) => shown.push(text),
        onActivity: (activity) => reports.push(activity.at(-1)?.text ?? ''),
        ...more,
      });
      const { pendingRequest, ...answer } = reply;
      turns.push({ id: randomUUID(), question, answer, pendingRequest });
      return reply;
    }
    return { ask, shown, reports };
  }

  return {
    ...student,
    parts,
    calls,
    chat,
    inCourse: (id: string) => chat({ kind: 'course', id }),
    signals,
    quantum: courseId('Quantum Physics I'),
    lecture(words: string) {
      const [document] = database.rows('documents', 'WHERE title LIKE ?', [`%${words}%`]);
      if (!document) throw new Error(`No lecture has "${words}" in its title.`);
      return document;
    },
    /** The next calls of this step get these replies. */
    reply: (step: ModelCall['step'], ...next: Reply[]) => replies.set(step, next),
    steps: () => calls.map(({ step }) => step),
    callsOf: (wanted: AssistantStep) => calls.filter(({ step }) => step === wanted),
    timing: () => JSON.parse(database.preference('assistant:last-timing') ?? '{}'),
    /** As an import of the student's own. */
    addLecture(pdf: Uint8Array, values: Partial<Row<'documents'>> & { title: string }) {
      const storage_path = `${database.userId}/${randomUUID()}.pdf`;
      files.write('documents', storage_path, pdf);
      return database.mutate('documents', {
        user_id: database.userId,
        course_id: signals,
        page_count: pageTextsOf(pdf).length,
        storage_path,
        ...values,
      });
    },
  };
}
