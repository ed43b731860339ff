import type { DreloEvent, DreloSource } from '#contracts/drelo';
import { announcementsMeaning } from '#core/prompts/assistant/records';
import type { DreloStore } from '../../drelo/index.ts';
import {
  assistantEventEvidence,
  type CourseSelection,
  courseTitle,
  eventsByRecord,
  eventsOf,
  recordsOf,
  shareBudget,
  updateTimes,
  words,
} from './records.ts';
import { newestFirst, stemOf } from './retrieval.ts';
import { recordUrl, sourceLink } from './source.ts';

const MAX_NOTICES = 20;
const EXCERPTS_BUDGET = 32_000;
const GAP = '\n[…]\n';

const generic = new Set(
  words(`what when where which my the is are on in for and exactly covered coverage exam midterm final
    announcements announcement course courses please me tell of do i have a an to`),
);

/** Two letters say little, and two Korean syllables are a whole word. */
const isDistinctive = (word: string) => word.length > 2 || /^[가-힣]{2}$/.test(word);

const exam = /\b(?:exam|midterm|final)\b|시험|중간|기말/i;
const particularExams = [/\bmidterm\b|중간/i, /\bfinal\b|기말/i];
const taskQuestion = /assignment|task|deadline|study plan|revision plan|과제|마감|계획/i;
const taskNotice = /assignment|submit|submission|deadline|과제|제출|마감/;

function relevance(notice: DreloSource, events: DreloEvent[], query: string, terms: string[]): number {
  const read = events.flatMap(({ evidence, detail }) => [evidence, detail]);
  const haystack = [notice.title, notice.text, ...read].join(' ').toLowerCase();
  const hasEvent = (kind: DreloEvent['kind']) => events.some((event) => event.kind === kind);
  let score = terms.filter((term) => haystack.includes(term)).length;
  if (exam.test(query) && (exam.test(haystack) || hasEvent('exam'))) score += 10;
  if (particularExams.find((name) => name.test(query))?.test(haystack)) score += 5;
  if (taskQuestion.test(query) && (taskNotice.test(haystack) || hasEvent('assignment'))) score += 10;
  return score;
}

/** The best of each course, then the second best of each, and so on: no course fills the list alone. */
function inRotation(ranked: DreloSource[], { courses }: CourseSelection): DreloSource[] {
  const queues = courses.map(({ id }) => ranked.filter(({ courseId }) => courseId === id));
  const rounds = Array.from({ length: MAX_NOTICES }, (_, round) =>
    queues.flatMap((queue) => queue[round] ?? []),
  );
  return rounds.flat().slice(0, MAX_NOTICES);
}

/** What `search_announcements` returns. */
export function assistantAnnouncements(store: DreloStore, selection: CourseSelection, query: string) {
  const terms = [...new Set(words(query).map(stemOf))].filter(
    (word) => isDistinctive(word) && !generic.has(word),
  );
  const eventsFrom = eventsByRecord(eventsOf(store, selection));
  const ranked = recordsOf(store, selection, 'announcement')
    .map((notice) => ({ notice, score: relevance(notice, eventsFrom(notice), query, terms) }))
    .sort((one, other) => other.score - one.score || newestFirst(one.notice, other.notice))
    .map(({ notice }) => notice);
  const chosen = inRotation(ranked, selection);
  const excerpts = shareBudget(
    chosen.map(({ text }) => text),
    EXCERPTS_BUDGET,
    (text, budget) => announcementExcerpt(text, terms, budget),
  );
  return {
    semester: selection.semester,
    currentCourseId: selection.currentCourseId,
    courses: selection.courses,
    total: ranked.length,
    truncated: ranked.length > MAX_NOTICES,
    announcements: chosen.map((notice, index) => {
      const text = excerpts[index] ?? '';
      return {
        sourceId: notice.id,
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

/** The head of a long notice, and the stretch of it in which most of the terms stand. */
function announcementExcerpt(text: string, terms: string[], budget: number): string {
  if (text.length <= budget) return text;
  const head = Math.min(256, Math.floor(budget / 4));
  const length = Math.max(0, budget - head - GAP.length);
  const lowercase = text.toLowerCase();
  const hitsFrom = (start: number) =>
    terms.filter((term) => lowercase.slice(start, start + length).includes(term)).length;
  const [start = 0] = terms
    .map((term) => lowercase.indexOf(term))
    .filter((position) => position >= 0)
    .map((position) => Math.max(0, position - 200))
    .sort((one, other) => hitsFrom(other) - hitsFrom(one) || one - other);
  if (start < budget - length) return text.slice(0, budget);
  return text.slice(0, head) + GAP + text.slice(start, start + length);
}
