import { Worker } from 'node:worker_threads';
import { Failure, fromPlain, type PlainFailure } from '#contracts/failures';
import script from './main.ts?thread';
import type { tasks } from './versions.ts';

export type { NextVersion, ShownParts } from './versions.ts';

type Tasks = typeof tasks;

export interface Call {
  id: number;
  task: keyof Tasks;
  input: unknown;
}

export type Answer = { id: number; result: unknown } | { id: number; error: PlainFailure };

/** The thread that reads and builds PDFs. It starts with its first task, since it would slow the window's start. */
export class PdfWorker {
  #thread?: Worker;
  #lastId = 0;
  readonly #waiting = new Map<number, { resolve(result: unknown): void; reject(error: Error): void }>();

  run<Task extends keyof Tasks>(task: Task, input: Parameters<Tasks[Task]>[0]) {
    this.#thread ??= this.#start();
    const id = ++this.#lastId;
    this.#thread.postMessage({ id, task, input } satisfies Call);
    this.#thread.ref();
    return new Promise((resolve, reject) => {
      this.#waiting.set(id, { resolve, reject });
    }) as ReturnType<Tasks[Task]>;
  }

  async stop() {
    await this.#thread?.terminate();
  }

  #start() {
    const thread = new Worker(script);
    thread.on('message', (answer: Answer) => {
      const caller = this.#waiting.get(answer.id);
      this.#waiting.delete(answer.id);
      if (!this.#waiting.size) thread.unref();
      if ('error' in answer) caller?.reject(fromPlain(answer.error));
      else caller?.resolve(answer.result);
    });
    thread.on('error', (error) => console.error('The PDF worker failed:', error));
    thread.on('exit', () => {
      this.#thread = undefined;
      for (const { reject } of this.#waiting.values()) reject(new Failure('pdfEngineFailed'));
      this.#waiting.clear();
    });
    thread.unref();
    return thread;
  }
}
