// Runs the tools of a round, and adds what they find to the evidence.
import type { AssistantToolName } from '#core/prompts/assistant/tools';
import { text } from '#messages/text';
import { readMarks } from '../answers/annotations.ts';
import { resolveNamedMaterials } from '../coverage/index.ts';
import { execute, executeOnce, report } from '../progress.ts';
import { readMarkedFiles } from '../saved-files.ts';
import {
  assistantAnnouncements,
  assistantAssignments,
  assistantEventEvidence,
  assistantSchedule,
  distinctSources,
  documentIdOf,
  filteredSchedule,
} from '../sources/index.ts';
import { type Evidence, lookupKey, type Outcome, queryOf, type Round, type Turn } from '../state.ts';
import { answerFromCourses } from './course-facts.ts';
import { findFiles } from './find-files.ts';

const checkingSources = text(
  'Checking saved sources within your selection',
  '선택한 범위 안에서 저장된 자료를 확인하고 있어요',
);
const readNotices = text('Read {count} saved notices', '저장된 공지 {count}개를 확인했어요');

const keyOf = (turn: Turn, round: Round, tool: AssistantToolName) =>
  lookupKey(tool, round, queryOf(turn, round.plan));

export function beginLookups(turn: Turn, round: Round): void {
  turn.timing.tools = [...round.tools].join(',');
  report(turn, 'checking', checkingSources);
  for (const tool of round.pending) turn.lookups.keys.add(keyOf(turn, round, tool));
  turn.lookups.attempted.push({ tools: [...round.pending], query: round.plan.fileQuery });
}

/** Returns an outcome only where a tool settles the question without a draft. */
export async function runTools(turn: Turn, evidence: Evidence, round: Round): Promise<Outcome | undefined> {
  const { pending } = round;
  if (pending.has('read_courses')) {
    evidence.tools.read_courses = await execute(turn, round, 'read_courses', () => round.facts);
    const outcome = await answerFromCourses(turn, round);
    if (outcome) return outcome;
  }
  // The schedule holds the assignments too.
  if (pending.has('read_schedule')) await readSchedule(turn, evidence, round);
  else if (pending.has('read_assignments')) await readAssignments(turn, evidence, round);
  if (pending.has('search_announcements')) await searchAnnouncements(turn, evidence, round);
  const list = pending.has('find_files') && (await findFiles(turn, evidence, round));
  if (list) return { answer: list };
  if (pending.has('read_annotations') && !evidence.annotations) await readAnnotations(turn, evidence, round);
  turn.signal.throwIfAborted();
  return undefined;
}

const readRecord = <Payload>(turn: Turn, round: Round, tool: AssistantToolName, read: () => Payload) =>
  executeOnce(turn, round, { tool, cache: turn.caches.records, key: keyOf(turn, round, tool) }, read);

async function readSchedule(turn: Turn, evidence: Evidence, round: Round): Promise<void> {
  const { from, to, kind, exclusiveKind, status, explicitStatus } = round.plan.schedule ?? {};
  const whole = await readRecord(turn, round, 'read_schedule', () =>
    assistantSchedule(turn.parts, round.facts),
  );
  const schedule = filteredSchedule(whole, {
    from,
    to,
    kind: exclusiveKind ? kind : undefined,
    status: explicitStatus ? status : undefined,
  });
  const { assignments, ...dates } = schedule;
  // Whoever asks for exams alone needs no instructions of homework, which are most of a schedule's text.
  const isOnlyOther = exclusiveKind && kind && kind !== 'assignment';
  evidence.tools.read_schedule = {
    ...dates,
    ...(!isOnlyOther && { assignments }),
    events: schedule.events.map(assistantEventEvidence),
  };
}

async function readAssignments(turn: Turn, { tools }: Evidence, round: Round): Promise<void> {
  if (tools.read_schedule?.assignments) return;
  tools.read_assignments = await readRecord(turn, round, 'read_assignments', () =>
    assistantAssignments(turn.parts.store, round.facts),
  );
}

/** A second search keeps what the first one found: it may have shown another stretch of the same notice. */
async function searchAnnouncements(turn: Turn, { tools }: Evidence, round: Round): Promise<void> {
  const found = await readRecord(turn, round, 'search_announcements', () =>
    assistantAnnouncements(turn.parts.store, round.facts, queryOf(turn, round.plan)),
  );
  const earlier = new Map(
    tools.search_announcements?.announcements.map((notice) => [notice.sourceId, notice]),
  );
  const merged = found.announcements.map((notice) => {
    const before = earlier.get(notice.sourceId);
    if (!before) return notice;
    earlier.delete(notice.sourceId);
    const text = notice.text.includes(before.text) ? notice.text : `${notice.text}\n[…]\n${before.text}`;
    return { ...notice, text, textTruncated: notice.textTruncated && before.textTruncated };
  });
  tools.search_announcements = { ...found, announcements: [...merged, ...earlier.values()] };
  report(turn, 'retrieved', readNotices, { count: merged.length });
}

async function readAnnotations(turn: Turn, evidence: Evidence, round: Round): Promise<void> {
  const { coverage, fileQuery = '' } = round.plan;
  const catalogue = await readMarkedFiles(turn, round);
  const documents = catalogue.filter(documentIdOf);
  if (coverage?.kind !== 'named' && !fileQuery.trim()) return readMarks(turn, evidence, round, documents);

  const { titles, sourceIds } =
    coverage?.kind === 'named' ? coverage : { titles: [fileQuery], sourceIds: undefined };
  const named = await resolveNamedMaterials(turn, titles, documents);
  const chosen = distinctSources(named.flatMap(({ matches }) => matches)).filter(
    ({ id }) => !sourceIds || sourceIds.includes(id),
  );
  // What names no file may be what the student wrote about.
  const isOpen = !chosen.length && coverage?.kind !== 'named';
  await readMarks(turn, evidence, round, isOpen ? documents : chosen);
}
