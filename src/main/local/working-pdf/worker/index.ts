import { statSync } from 'node:fs';
import { Worker } from 'node:worker_threads';
import { Failure, fromPlain, type PlainFailure } from '#contracts/failures';
import script from './main.ts?thread';
import type { tasks } from './versions.ts';

export type { NextVersion, ShownParts } from './versions.ts';

type Tasks = typeof tasks;

export interface Call {
  task: keyof Tasks;
  input: unknown;
}

export type Answer = { result: unknown } | { error: PlainFailure };

interface Job extends Call {
  resolve(result: unknown): void;
  reject(error: Error): void;
}

const TICK_MS = 1000;
const TICKS_TO_READ = 5;
/** A slow disk may hold up a save, and one that is ended too early keeps the student's marks out of the file. */
const TICKS_TO_SAVE = 30;
const BYTES_PER_TICK = 5e6;
/** Whoever has asked in vain soon asks in another way, which would hold up the others once more. */
const REFUSED_MS = 30_000;

const isSave = ({ task }: Call) => task === 'stamp' || task === 'keepReplaced';

function fileOf({ input }: Call) {
  const path = typeof input === 'string' ? input : (input as { path?: string } | null)?.path;
  const found = path === undefined ? undefined : statSync(path, { throwIfNoEntry: false });
  return found && { size: found.size, version: `${path}:${found.size}:${found.ctimeMs}` };
}

/**
 * The thread that reads and builds PDFs. It starts with its first task, since it would slow the window's start.
 * It has one task at a time: when a file keeps it busy for too long, the thread is ended, and a new one goes on
 * with the others.
 */
export class PdfWorker {
  #thread?: Worker;
  /** The first is with the thread. */
  readonly #jobs: Job[] = [];
  #clock?: NodeJS.Timeout;
  /** The last file that took too long to read. */
  #tooSlow?: { version: string; until: number };

  run<Task extends keyof Tasks>(task: Task, input: Parameters<Tasks[Task]>[0]) {
    return new Promise((resolve, reject) => {
      this.#jobs.push({ task, input, resolve, reject });
      if (this.#jobs.length === 1) this.#begin(this.#jobs[0]);
    }) as ReturnType<Tasks[Task]>;
  }

  async stop() {
    await this.#thread?.terminate();
  }

  #begin(job: Job | undefined): void {
    if (!job) {
      this.#thread?.unref();
      return;
    }
    const file = fileOf(job);
    const isRefused =
      file && file.version === this.#tooSlow?.version && performance.now() < this.#tooSlow.until;
    if (isRefused && !isSave(job)) {
      this.#end()?.reject(new Failure('pdfTooSlow'));
      return;
    }
    this.#thread ??= this.#start();
    this.#thread.ref();
    this.#thread.postMessage({ task: job.task, input: job.input } satisfies Call);
    // In ticks, since the time in which the machine sleeps or the host is held up isn't the file's.
    let ticks = (isSave(job) ? TICKS_TO_SAVE : TICKS_TO_READ) + (file?.size ?? 0) / BYTES_PER_TICK;
    this.#clock = setInterval(() => {
      if (--ticks > 0) return;
      if (file && !isSave(job))
        this.#tooSlow = { version: file.version, until: performance.now() + REFUSED_MS };
      this.#replaceThread(new Failure('pdfTooSlow'));
    }, TICK_MS);
  }

  /** Returns the job that was with the thread, which goes on with the next. */
  #end(): Job | undefined {
    clearInterval(this.#clock);
    const job = this.#jobs.shift();
    this.#begin(this.#jobs[0]);
    return job;
  }

  #replaceThread(failure: Failure): void {
    const ended = this.#thread;
    this.#thread = undefined;
    void ended?.terminate();
    this.#end()?.reject(failure);
  }

  #start() {
    const thread = new Worker(script);
    thread.on('message', (answer: Answer) => {
      if (thread !== this.#thread) return;
      const job = this.#end();
      if ('error' in answer) job?.reject(fromPlain(answer.error));
      else job?.resolve(answer.result);
    });
    thread.on('error', (error) => console.error('The PDF worker failed:', error));
    thread.on('exit', () => {
      if (thread === this.#thread) this.#replaceThread(new Failure('pdfEngineFailed'));
    });
    return thread;
  }
}
