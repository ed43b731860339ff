import { statSync } from 'node:fs';
import { Worker } from 'node:worker_threads';
import { Failure, fromPlain, type PlainFailure } from '#contracts/failures';
import script from './main.ts?thread';
import type { tasks } from './versions.ts';

export type { KnownPage } from './other-version.ts';
export type { PageSigns } from './page-signs.ts';
export type { FoundVersion, NextVersion, SavedVersion, ShownParts } from './versions.ts';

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
const BYTES_PER_TICK = 5e6;
/**
 * A file that takes longer than this goes on beside the others, which get a new thread. Once the processor has worked
 * on it for as long, it is given up: on a busy machine that comes later.
 */
const TICKS_ALONE = 5;
/** A save that is given up keeps the student's marks out of the file, so it may take so many times as long. */
const PATIENCE_TO_SAVE = 4;
/** Whatever holds it up, such as a disk that doesn't answer: after so many times as long, it is given up. */
const PATIENCE = 12;
/** Whoever has asked in vain soon asks in another way, which would hold up the others once more. */
const REFUSED_MS = 30_000;

const isSave = ({ task }: Call) => task === 'stamp' || task === 'keepReplaced';

/** For how many milliseconds the processor has worked on other threads than this one. */
function workOfOthers(): number {
  const { user, system } = process.cpuUsage();
  return (user + system) / 1000 - performance.eventLoopUtilization().active;
}

function fileOf({ input }: Call) {
  const path = typeof input === 'string' ? input : (input as { path?: string } | null)?.path;
  const found = path === undefined ? undefined : statSync(path, { throwIfNoEntry: false });
  return found && { size: found.size, version: `${path}:${found.size}:${found.ctimeMs}` };
}

/**
 * The threads that read and build PDFs. The first starts with its first task, since it would slow the window's start.
 * There is one, with one task at a time, unless a file takes long: then a new one does the next tasks, which are never
 * about the same file.
 */
export class PdfWorker {
  /** It gets the next task. */
  #thread?: Worker;
  readonly #waiting: Job[] = [];
  readonly #busy = new Map<Worker, { job: Job; clock: NodeJS.Timeout }>();
  /** The last file that took too long to read. */
  #tooSlow?: { version: string; until: number };
  #isClosing = false;

  run<Task extends keyof Tasks>(task: Task, input: Parameters<Tasks[Task]>[0]) {
    return new Promise((resolve, reject) => {
      this.#waiting.push({ task, input, resolve, reject });
      this.#next();
    }) as ReturnType<Tasks[Task]>;
  }

  /** From now on, only a save may take long. */
  hurry() {
    this.#isClosing = true;
  }

  async stop() {
    await Promise.all([this.#thread, ...this.#busy.keys()].map((thread) => thread?.terminate()));
  }

  #next(): void {
    if (this.#thread && this.#busy.has(this.#thread)) return;
    const job = this.#waiting.shift();
    if (!job) {
      this.#thread?.unref();
      return;
    }
    const file = fileOf(job);
    const isRefused =
      file && file.version === this.#tooSlow?.version && performance.now() < this.#tooSlow.until;
    if (isRefused && !isSave(job)) {
      job.reject(new Failure('pdfTooSlow'));
      this.#next();
      return;
    }
    const thread = this.#thread ?? this.#start();
    this.#thread = thread;
    thread.ref();
    thread.postMessage({ task: job.task, input: job.input } satisfies Call);
    const ticksAlone = TICKS_ALONE + (file?.size ?? 0) / BYTES_PER_TICK;
    const patience = isSave(job) ? PATIENCE_TO_SAVE : 1;
    // In ticks, since the time in which the machine sleeps or the host is held up isn't the file's.
    let ticks = 0;
    let worked = 0;
    let before = workOfOthers();
    const clock = setInterval(() => {
      ticks++;
      const now = workOfOthers();
      worked += Math.min(1, (now - before) / this.#busy.size / TICK_MS);
      before = now;
      if (ticks < ticksAlone) return;
      if (thread === this.#thread) {
        this.#thread = undefined;
        this.#next();
      }
      const isAwaited = !this.#isClosing || isSave(job);
      if (isAwaited && worked < ticksAlone * patience && ticks < ticksAlone * PATIENCE) return;
      if (file && !isSave(job))
        this.#tooSlow = { version: file.version, until: performance.now() + REFUSED_MS };
      this.#end(thread)?.reject(new Failure('pdfTooSlow'));
    }, TICK_MS);
    this.#busy.set(thread, { job, clock });
  }

  /** Returns the job that the thread had. A thread that others no longer wait for ends with it. */
  #end(thread: Worker): Job | undefined {
    const { job, clock } = this.#busy.get(thread) ?? {};
    clearInterval(clock);
    this.#busy.delete(thread);
    if (thread !== this.#thread) void thread.terminate();
    this.#next();
    return job;
  }

  #start() {
    const thread = new Worker(script);
    thread.on('message', (answer: Answer) => {
      const job = this.#end(thread);
      if ('error' in answer) job?.reject(fromPlain(answer.error));
      else job?.resolve(answer.result);
    });
    thread.on('error', (error) => console.error('The PDF worker failed:', error));
    thread.on('exit', () => {
      if (thread === this.#thread) this.#thread = undefined;
      this.#end(thread)?.reject(new Failure('pdfEngineFailed'));
    });
    return thread;
  }
}
