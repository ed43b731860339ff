import type { DreloEvent, DreloSource } from '#contracts/drelo';
import { announcementsMeaning } from '#core/prompts/assistant/records';
import { cutText } from '#shared/plain-words';
import { wordPattern } from '#shared/search';
import type { DreloStore } from '../../drelo/index.ts';
import {
  assistantEventEvidence,
  type CourseSelection,
  courseTitle,
  eventsByRecord,
  eventsOf,
  isOfficial,
  isReadable,
  recordsOf,
  shareBudget,
  updateTimes,
} from './records.ts';
import { newestFirst, termFinder, termsOf } from './retrieval.ts';
import { recordUrl, sourceLink } from './source.ts';

const MAX_NOTICES = 20;
/** A question that compares courses needs enough of each. */
const NOTICES_OF_COURSE = 8;
const MAX_OF_MANY_COURSES = 60;
const FIRST_BY_WORDS = 3;
const STANDING_RECORDS = 3;
const EXCERPTS_BUDGET = 32_000;
const GAP = '\n[…]\n';

const exam = /\b(?:exam(?:ination)?|mid-?term|final|quiz(?:ze)?)s?\b|시험|중간|기말|고사|퀴즈/i;
const particularExams = [/\bmid-?terms?\b|중간/i, /\bfinals?\b|기말/i];
const taskQuestion = /assignment|task|deadline|study plan|revision plan|과제|마감|계획/i;
const taskNotice = /assignment|submit|submission|deadline|과제|제출|마감/;

/** What the words don't tell, since the question may be in another language than the record. */
function relevance(text: string, events: DreloEvent[], query: string): number {
  const hasEvent = (kind: DreloEvent['kind']) => events.some((event) => event.kind === kind);
  let score = 0;
  if (exam.test(query) && (exam.test(text) || hasEvent('exam'))) score += hasEvent('exam') ? 15 : 10;
  if (particularExams.find((name) => name.test(query))?.test(text)) score += 5;
  if (taskQuestion.test(query) && (taskNotice.test(text) || hasEvent('assignment'))) score += 10;
  return score;
}

/** The best first. A word counts for more the fewer records hold it. */
function ranked(records: DreloSource[], eventsFrom: (record: DreloSource) => DreloEvent[], query: string) {
  const terms = termsOf(query);
  const termsIn = termFinder(terms);
  const items = records.map((record) => {
    const events = eventsFrom(record);
    const read = events.flatMap(({ evidence, detail }) => [evidence, detail]);
    const text = [record.title, record.text, ...read].join(' ').toLowerCase();
    return { record, found: new Set(termsIn(text)), score: relevance(text, events, query) };
  });
  for (const term of terms) {
    const holders = items.filter(({ found }) => found.has(term));
    for (const holder of holders) holder.score += Math.log(1 + items.length / holders.length);
  }
  return items
    .sort((one, other) => other.score - one.score || newestFirst(one.record, other.record))
    .map(({ record }) => record);
}

/**
 * The best of a course, then what holds all semester: who teaches, when they can be met, and how work is graded may share
 * no word with the question.
 */
function withStandingRecords(ranked: DreloSource[]): DreloSource[] {
  const ofKind = (wanted: DreloSource['kind']) => ranked.filter(({ kind }) => kind === wanted);
  const standing = [...ofKind('syllabus'), ...ofKind('page')].slice(0, STANDING_RECORDS);
  return [...new Set([...ranked.slice(0, FIRST_BY_WORDS), ...standing, ...ranked])];
}

const limitFor = ({ courses }: CourseSelection) =>
  Math.max(MAX_NOTICES, Math.min(MAX_OF_MANY_COURSES, courses.length * NOTICES_OF_COURSE));

/** The first of each course, then the second of each, and so on: no course fills the list alone. */
function inRotation(ranked: DreloSource[], selection: CourseSelection): DreloSource[] {
  const limit = limitFor(selection);
  const queues = selection.courses.map(({ id }) =>
    withStandingRecords(ranked.filter(({ courseId }) => courseId === id)),
  );
  const rounds = Array.from({ length: limit }, (_, round) => queues.flatMap((queue) => queue[round] ?? []));
  return rounds.flat().slice(0, limit);
}

/** All that can say what an exam covers, the likeliest first. */
export const officialRecords = (store: DreloStore, selection: CourseSelection, query: string) =>
  ranked(recordsOf(store, selection).filter(isOfficial), eventsByRecord(eventsOf(store, selection)), query);

/** What `search_announcements` returns: notices, and whatever else a course says outside its assignments and files. */
export function assistantAnnouncements(store: DreloStore, selection: CourseSelection, query: string) {
  const eventsFrom = eventsByRecord(eventsOf(store, selection));
  const records = recordsOf(store, selection).filter(
    (record) => isReadable(record) && record.kind !== 'assignment',
  );
  const chosen = inRotation(ranked(records, eventsFrom, query), selection);
  const terms = termsOf(query);
  const excerpts = shareBudget(
    chosen.map(({ text }) => text),
    EXCERPTS_BUDGET,
    (text, budget) => announcementExcerpt(text, terms, budget),
  );
  return {
    semester: selection.semester,
    currentCourseId: selection.currentCourseId,
    courses: selection.courses,
    total: records.length,
    truncated: records.length > chosen.length,
    announcements: chosen.map((notice, index) => {
      const text = excerpts[index] ?? '';
      return {
        sourceId: notice.id,
        kind: notice.kind,
        courseId: notice.courseId,
        courseTitle: courseTitle(selection, notice),
        title: notice.title,
        ...updateTimes(notice),
        available: notice.available,
        text,
        textTruncated: text.length < notice.text.length,
        appUrl: sourceLink(notice),
        url: recordUrl(notice),
        originalUrl: notice.url,
        events: eventsFrom(notice).map(assistantEventEvidence),
      };
    }),
    meaning: announcementsMeaning,
  };
}

/** The head of a long text, and the stretch of it in which most of the terms stand. */
function announcementExcerpt(text: string, terms: string[], budget: number): string {
  if (text.length <= budget) return text;
  const head = Math.min(256, Math.floor(budget / 4));
  const length = Math.max(0, budget - head - GAP.length);
  const patterns = terms.map((term) => new RegExp(wordPattern(term), 'i'));
  const hitsFrom = (start: number) => {
    const stretch = text.slice(start, start + length);
    return patterns.filter((pattern) => pattern.test(stretch)).length;
  };
  const [{ start } = { start: 0 }] = patterns
    .map((pattern) => text.search(pattern))
    .filter((position) => position >= 0)
    .map((position) => Math.max(0, position - 200))
    .map((start) => ({ start, hits: hitsFrom(start) }))
    .sort((one, other) => other.hits - one.hits || one.start - other.start);
  if (start < budget - length) return cutText(text, 0, budget);
  return cutText(text, 0, head) + GAP + cutText(text, start, start + length);
}
