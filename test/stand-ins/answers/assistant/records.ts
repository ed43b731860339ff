// Answers from the saved assignments and notices.
import { semester } from '../../semester.ts';
import type { Asked } from '../index.ts';
import { findByText } from '../lectures.ts';
import { closest, weekOf } from './words.ts';

interface Assignment {
  sourceId: string;
  title: string;
  courseTitle: string;
  description: string;
  dueAt: string | null;
  submissionStatus: string;
}

interface Notice {
  sourceId: string;
  kind: string;
  title: string;
  courseTitle: string;
  text: string;
}

interface RecordInput {
  question: string;
  now: string;
  tools: {
    read_schedule?: { assignments: { assignments: Assignment[] } };
    read_assignments?: { assignments: Assignment[] };
    search_announcements?: { announcements: Notice[] };
  };
}

const WEEK_MS = 7 * 86_400_000;

const phrases = {
  en: {
    thisWeek: 'These are due in the next seven days:',
    open: 'These are still to be handed in:',
    plan: 'Let your deadlines set the order. Go over the lecture behind each task a day or two before it is due:',
    nothing: 'I found nothing about that in your saved assignments and notices.',
  },
  ko: {
    thisWeek: '앞으로 7일 안에 마감인 과제예요.',
    open: '아직 제출하지 않은 과제예요.',
    plan: '마감 순서대로 복습하세요. 마감 하루나 이틀 전에 관련 강의를 다시 보면 좋아요.',
    nothing: '저장된 과제와 공지에서 관련 내용을 찾지 못했어요.',
  },
};

export function answerFromRecords({ question, now, tools }: RecordInput, language: Asked['language']) {
  const say = phrases[language];
  const nothing = { decision: 'unavailable', text: say.nothing };
  const notices = tools.search_announcements?.announcements;
  // An empty list still counts: if the notices were searched, the answer comes from them alone,
  // and the assignments aren't tried.
  if (notices) {
    const isAboutGrades = /\bgrad(?:e|ing)\b|평가|비중|반영/i.test(question);
    const relevant = isAboutGrades
      ? notices.flatMap(weightsIn)
      : closest(
          question,
          notices.filter(({ kind }) => kind === 'announcement'),
          ({ title, courseTitle, text }) => `${courseTitle} ${title} ${text}`,
        );
    // Grade questions may show five lines, since each syllabus gives just one; other questions
    // show the two closest notices. Line breaks in a notice are flattened to keep it one
    // paragraph.
    const lines = relevant
      .slice(0, isAboutGrades ? 5 : 2)
      .map(
        ({ courseTitle, text, sourceId }) =>
          `**${courseTitle}**: ${text.replace(/\s+/g, ' ')} [[record:${sourceId}]]`,
      );
    return lines.length ? { decision: 'answer', text: lines.join('\n\n') } : nothing;
  }

  // The schedule holds its assignments one level deeper than the plain list does; with neither
  // tool the list is empty.
  const { assignments = [] } = tools.read_schedule?.assignments ?? tools.read_assignments ?? {};
  // An assignment named by its full title is answered whatever its status or date, so this comes
  // before the filter for open ones.
  const named = assignments.find(({ title }) => question.includes(title));
  if (named)
    return {
      decision: 'answer',
      text: `${deadline(named, language)}\n\n${named.description.replace(/\s*Drelo assignment due_at.*/, '')}`,
    };
  const isThisWeek = /this week|이번 ?주/i.test(question);
  const open = assignments.filter(({ dueAt, submissionStatus }) => {
    // A missing date parses to NaN, and every comparison with NaN is false, so undated assignments
    // drop out along with past ones. One due exactly seven days from now has `left` equal to
    // WEEK_MS and still counts as this week.
    const left = Date.parse(dueAt ?? '') - Date.parse(now);
    return submissionStatus === 'unsubmitted' && left > 0 && (!isThisWeek || left <= WEEK_MS);
  });
  if (!open.length) return nothing;
  // "This week" outranks "plan", because the list has then been cut to seven days and the opening
  // must say so.
  const opening = isThisWeek ? say.thisWeek : /plan|계획/i.test(question) ? say.plan : say.open;
  return {
    decision: 'answer',
    text: `${opening}\n\n${open.map((one) => `- ${deadline(one, language)}`).join('\n')}`,
  };
}

/** A syllabus, with no more than its line on how the parts of the grade count. */
function weightsIn(notice: Notice): Notice[] {
  // Takes the first line with a percent sign. A notice of another kind, or a syllabus without such
  // a line, gives an empty list that flatMap drops.
  const text = notice.text.split('\n').find((line) => line.includes('%'));
  return notice.kind === 'syllabus' && text ? [{ ...notice, text }] : [];
}

function deadline({ title, courseTitle, dueAt, sourceId }: Assignment, language: Asked['language']): string {
  // The fixed time zone gives the same text on every machine, and `h23` writes midnight as 00.
  // Without a date this formats the epoch, but the result is then left out below.
  const due = new Date(dueAt ?? 0).toLocaleString(language, {
    weekday: 'short',
    month: 'long',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
    timeZone: 'Asia/Seoul',
  });
  return `**${title}** (${courseTitle})${dueAt ? `: ${due}` : ''} [[record:${sourceId}]]`;
}

interface ExamInput {
  exam: string;
  sources: { id: string; title: string }[];
  passages: { sourceId: string; text: string }[];
}

/** From the sentence of a notice that names the pages or the weeks of this exam. */
export function examScope({ exam, sources, passages }: ExamInput) {
  // The name is reduced to its kind, so "second midterm" and 중간고사 both look for a midterm in
  // either language. A name that is neither midterm nor quiz is treated as a final.
  const sameExam = /midterm|중간/i.test(exam)
    ? /midterm|중간/i
    : /quiz|퀴즈/i.test(exam)
      ? /quiz|퀴즈/i
      : /final|기말/i;
  const topics = passages.flatMap(({ sourceId, text }) => {
    const title = sources.find(({ id }) => id === sourceId)?.title ?? '';
    // Passages carry no course, so it is found through the title of the notice they come from.
    const course = semester.courses.find(({ announcements }) =>
      announcements.some((one) => one.title === title),
    );
    // The lookbehind splits after a full stop and leaves it on its sentence, so the quote stays
    // word for word.
    const quote = text.split(/(?<=\.)\s+/).find((sentence) => /covers|범위는|about the week/.test(sentence));
    // A passage adds no topics unless its course, its sentence and the kind of exam in its title
    // are all found.
    if (!course || !quote || !sameExam.test(title)) return [];
    return topicsIn(
      quote,
      course.files.map(({ name }) => name),
    ).map((topic) => ({ topic, sourceId, quote }));
  });
  // An empty list of topics is reported as "missing", not as a confirmed exam without content.
  return { decision: topics.length ? 'confirmed' : 'missing', topics };
}

function topicsIn(quote: string, fileNames: string[]): string[] {
  const lectures = fileNames.flatMap(findByText);
  const [, first, last] = /pages (\d+)–(\d+)/.exec(quote) ?? [];
  // The range includes both ends: "pages 10–27" becomes slice(9, 27), which is 18 pages. Only the
  // course's first lecture is used for page ranges.
  const pages = first ? (lectures[0]?.pages.slice(Number(first) - 1, Number(last)) ?? []) : [];
  // Takes the second of every nine pages: the 18 pages above give indexes 1 and 10, the 11th and
  // 20th pages of the lecture.
  const oneOfEachPart = pages.filter((_, index) => index % 9 === 1);
  const weeks = (quote.match(/week \d+|\d+주차/g) ?? []).map(weekOf);
  // A title without a week becomes 0, so it can't match by both sides being undefined.
  const ofWeeks = lectures.filter(({ title }) => weeks.includes(weekOf(title) ?? 0));
  // Pages can share a topic, so the Set drops repeats and keeps the first occurrence of each.
  return [...new Set([...oneOfEachPart.map(({ topic }) => topic), ...ofWeeks.map(({ title }) => title)])];
}
