import type { DreloCourse, DreloEvent, DreloSource } from '#contracts/drelo';
import { Queue } from '#shared/queue';
import type { DreloStore } from '../store.ts';
import { lastKnownDates, readCourseEvents, updateCourseEvents } from './course-events.ts';
import type { ExtractCalendar } from './extract.ts';

/** Who tells the student of news. */
export interface CourseNews {
  announcement(course: DreloCourse, source: DreloSource, publishedAt: string): void;
  deadlines(course: DreloCourse, before: DreloEvent[], after: DreloEvent[], sources: DreloSource[]): void;
}

interface Parts {
  store: DreloStore;
  extractCalendar: ExtractCalendar;
  notifications?: CourseNews | undefined;
  /** The active ChatGPT account, if it has allowed the reading of dates. */
  consentingAccount(): string | null;
  /** Called when the model has read a course, or couldn't. */
  changed(): void;
}

/**
 * The dates of the courses. The site's own are there with each pass. Those that only a notice tells are read by a
 * model, which may take minutes: it reads one course at a time, and no pass waits for it.
 */
export class CourseDates {
  /** Whether the model has failed since this was last reset. */
  hasFailed = false;
  readonly #parts: Parts;
  readonly #queue = new Queue();
  /** The ids of the courses that the model has yet to read. */
  readonly #unread = new Set<string>();
  /** By course: the dates of which the student knows. What has changed is told once the model has read it. */
  readonly #told = new Map<string, DreloEvent[]>();
  #cancellation = new AbortController();
  /** The ChatGPT account for which the model is reading. */
  #accountId: string | null = null;

  constructor(parts: Parts) {
    this.#parts = parts;
  }

  get isReading(): boolean {
    return this.#queue.size > 0;
  }

  /** The last step of a course's pass. */
  update(course: DreloCourse): void {
    const { store, consentingAccount } = this.#parts;
    if (!this.#told.has(course.id)) this.#told.set(course.id, lastKnownDates(store, course));
    if (updateCourseEvents(store, course, consentingAccount())) this.#unread.add(course.id);
    else this.#tell(course);
  }

  /** The last step of a pass, when the lectures of all courses are there. */
  read(): void {
    const { signal } = this.#cancellation;
    for (const id of this.#unread) {
      this.#queue
        .run(() => this.#read(id, signal))
        .catch((error) => console.error('Could not update the dates of a course:', error))
        .finally(this.#parts.changed);
    }
  }

  idle(): Promise<void> {
    return this.#queue.idle();
  }

  /** Gives up what the model is reading, and what waits for that. */
  async end(): Promise<void> {
    this.#cancellation.abort();
    this.#cancellation = new AbortController();
    await this.#queue.idle();
  }

  /** Gives up what is read for a ChatGPT account that is no longer active. Returns whether there was any. */
  leaveAccount(): boolean {
    const isLeft = this.isReading && this.#accountId !== this.#parts.consentingAccount();
    if (isLeft) void this.end();
    return isLeft;
  }

  async #read(courseId: string, signal: AbortSignal): Promise<void> {
    // Two passes may have queued it.
    if (!this.#unread.delete(courseId)) return;
    const course = this.#parts.store.courses().find(({ id }) => id === courseId);
    if (!course) return;
    const accountId = this.#parts.consentingAccount();
    this.#accountId = accountId;
    try {
      const isWanted = course.selected && !signal.aborted;
      if (isWanted && accountId) await readCourseEvents(this.#parts, course, accountId, signal);
    } catch {
      this.hasFailed ||= !signal.aborted;
    }
    this.#tell(course);
  }

  #tell(course: DreloCourse): void {
    const { store, notifications } = this.#parts;
    const before = this.#told.get(course.id);
    const after = store.events().filter(({ courseId }) => courseId === course.id);
    if (before) notifications?.deadlines(course, before, after, store.sources(course.id));
    this.#told.delete(course.id);
    // A pass has changed it meanwhile, and the model reads it again.
    if (this.#unread.has(course.id)) this.#told.set(course.id, lastKnownDates(store, course));
  }
}
