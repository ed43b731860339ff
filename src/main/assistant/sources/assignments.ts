import { type DreloEvent, type DreloSource, hasDeadline } from '#contracts/drelo';
import { datesThatCount } from '#contracts/semesters';
import { toldAssignment } from '#contracts/told-assignment';
import { assignmentsMeaning } from '#core/prompts/assistant/records';
import { cutText } from '#shared/plain-words';
import { SEOUL_TIME_ZONE, seoulDate } from '#shared/seoul';
import { type DreloStore, namesAnyOf, semestersOf } from '../../drelo/index.ts';
import {
  assistantEventEvidence,
  type CourseSelection,
  courseTitle,
  eventsByRecord,
  eventsOf,
  paragraphsOf,
  quotedParagraphs,
  recordsOf,
  seoulTimestamp,
  shareBudget,
  updateTimes,
  words,
} from './records.ts';
import { newestFirst } from './retrieval.ts';
import { sourceLink } from './source.ts';

const MAX_RECORDS = 200;
const DESCRIPTIONS_BUDGET = 96_000;
const TASKS_BUDGET = 32_000;
const TASKS_BUDGET_OF_ONE_NOTICE = 8000;
/** Some teachers name the same essay in every notice. That must leave room for a rule that was told in the first week. */
const OPEN_WORK_BUDGET = 16_000;

/** A task that only a notice names: the LMS knows no submission for it. */
const untracked = { submissionStatus: 'unknown', submissionCheckedAt: null } as const;

const statusOf = ({ submission }: DreloSource) => submission?.status ?? 'unknown';

type EventsFrom = (record: DreloSource) => DreloEvent[];

/** What `read_assignments` returns. */
export function assistantAssignments(store: DreloStore, selection: CourseSelection) {
  const events = eventsOf(store, selection);
  const eventsFrom = eventsByRecord(events);
  const isStanding = datesThatCount(semestersOf(store), seoulDate());
  const assignments = recordsOf(store, selection, 'assignment')
    .filter(({ courseId, dueAt }) => isStanding({ courseId, date: seoulTimestamp(dueAt)?.date ?? null }))
    .sort((one, other) => (one.dueAt ?? '9999').localeCompare(other.dueAt ?? '9999'));
  const counts = {
    unsubmitted: 0,
    submitted: 0,
    graded: 0,
    missing: 0,
    excused: 0,
    not_required: 0,
    unknown: 0,
  };
  for (const assignment of assignments) counts[statusOf(assignment)]++;

  const isCovered = (task: DreloEvent) =>
    assignments.some(
      (assignment) =>
        assignment.courseId === task.courseId &&
        eventsFrom(assignment).some(({ date }) => date === task.date) &&
        words(assignment.title).join(' ') === words(task.title).join(' '),
    );
  const announcementTasks = events
    .filter(({ kind, sourceId }) => kind === 'assignment' && store.source(sourceId)?.kind === 'announcement')
    .filter((task) => !isCovered(task))
    .map((task) => ({
      ...assistantEventEvidence(task),
      courseTitle: courseTitle(selection, task),
      ...untracked,
    }));

  const told = events
    .filter(({ sourceId }) => store.source(sourceId)?.kind !== 'assignment')
    .map((event) => toldAssignment(event, assignments));
  const isDue = (assignment: DreloSource) => hasDeadline(assignment) || told.includes(assignment);
  const open = assignments.filter((assignment) => isDue(assignment) && !isDone(assignment));

  const listed = assignments.slice(0, MAX_RECORDS);
  const descriptions = shareBudget(
    listed.map(({ text }) => text),
    DESCRIPTIONS_BUDGET,
  );
  return {
    semester: selection.semester,
    timeZone: SEOUL_TIME_ZONE,
    courses: selection.courses,
    total: assignments.length,
    statusCounts: counts,
    ...taskEvidence(
      recordsOf(store, selection, 'announcement'),
      { assignments, open },
      selection,
      eventsFrom,
    ),
    submissionTotals: {
      submittedOrGraded: counts.submitted + counts.graded,
      noSubmissionRequired: counts.excused + counts.not_required,
      needsAttention: counts.unsubmitted + counts.missing,
      unknown: counts.unknown,
    },
    announcementTasks,
    truncated: assignments.length > MAX_RECORDS,
    assignments: listed.map((assignment, index) => ({
      ...assignmentItem(assignment, selection, descriptions[index] ?? ''),
      calendarEvents: eventsFrom(assignment).map(assistantEventEvidence),
    })),
    meaning: assignmentsMeaning,
  };
}

function assignmentItem(assignment: DreloSource, selection: CourseSelection, description: string) {
  const { checkedAt = null, submittedAt = null } = assignment.submission ?? {};
  return {
    sourceId: assignment.id,
    courseId: assignment.courseId,
    courseTitle: courseTitle(selection, assignment),
    title: assignment.title,
    dueAt: assignment.dueAt,
    dueAtSeoul: seoulTimestamp(assignment.dueAt),
    description,
    descriptionTruncated: description.length < assignment.text.length,
    appUrl: sourceLink(assignment),
    submissionStatus: statusOf(assignment),
    submissionRecordScope: 'connected_student',
    submissionCheckedAt: checkedAt,
    submissionCheckedAtSeoul: seoulTimestamp(checkedAt),
    submittedAt,
    submittedAtSeoul: seoulTimestamp(submittedAt),
    ...updateTimes(assignment),
    available: assignment.available,
    url: assignment.url,
  };
}

const isAboutSubmitting = (paragraph: string) =>
  /assignment|homework|task|과제/i.test(paragraph) &&
  /submit|submission|deadline|due|제출|마감/i.test(paragraph);

const isDone = (assignment: DreloSource) => ['submitted', 'graded', 'excused'].includes(statusOf(assignment));

interface Work {
  assignments: DreloSource[];
  /** Those with a deadline that are still to be handed in. */
  open: DreloSource[];
}

/**
 * "Problem set 6 may come later" has none of the words above. So what names work that is still to be handed in counts too,
 * and the whole notice if its title does.
 */
function paragraphsOnOpenWork({ courseId, title, text }: DreloSource, { assignments, open }: Work): string[] {
  const isOfCourse = (assignment: DreloSource) => assignment.courseId === courseId;
  const [wanted, all] = [open.filter(isOfCourse), assignments.filter(isOfCourse)];
  const namesWork = (words: string) => namesAnyOf(wanted, words, all);
  return namesWork(title) ? paragraphsOf(text) : paragraphsOf(text).filter(namesWork);
}

function taskParagraphs(notice: DreloSource, onOpenWork: string[], events: DreloEvent[]): string[] {
  const quotes = events.filter(({ kind }) => kind === 'assignment').map(({ evidence }) => evidence);
  const known = [...quotedParagraphs(notice.text, quotes), ...onOpenWork];
  return paragraphsOf(notice.text)
    .filter((paragraph) => known.includes(paragraph) || isAboutSubmitting(paragraph))
    .map((paragraph) => paragraph.trim())
    .filter(Boolean);
}

/**
 * The paragraphs of notices that speak of handing something in, whether or not a date was read from them. Of too many, the
 * newest.
 */
function taskEvidence(
  notices: DreloSource[],
  work: Work,
  selection: CourseSelection,
  eventsFrom: EventsFrom,
) {
  const evidence = [];
  let isTruncated = false;
  let left = TASKS_BUDGET;
  let leftForOpenWork = OPEN_WORK_BUDGET;
  for (const notice of notices.sort(newestFirst)) {
    const onOpenWork = leftForOpenWork > 0 ? paragraphsOnOpenWork(notice, work) : [];
    const paragraphs = taskParagraphs(notice, onOpenWork, eventsFrom(notice));
    if (!paragraphs.length) continue;
    if (evidence.length === MAX_RECORDS || left <= 0) {
      isTruncated = true;
      break;
    }
    const budget = Math.min(TASKS_BUDGET_OF_ONE_NOTICE, left);
    let used = 0;
    const taskPassages = paragraphs.flatMap((paragraph) => {
      const passage = cutText(paragraph, 0, budget - used);
      used += passage.length;
      return passage || [];
    });
    left -= used;
    if (onOpenWork.length) leftForOpenWork -= used;
    const taskPassagesTruncated = paragraphs.join('').length > used;
    isTruncated ||= taskPassagesTruncated;
    evidence.push({
      sourceId: notice.id,
      title: notice.title,
      ...updateTimes(notice),
      courseId: notice.courseId,
      courseTitle: courseTitle(selection, notice),
      taskPassages,
      taskPassagesTruncated,
      ...untracked,
      appUrl: sourceLink(notice),
    });
  }
  return { announcementTaskEvidence: evidence, announcementTaskEvidenceTruncated: isTruncated };
}
