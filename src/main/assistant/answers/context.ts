// What every model call of a round is told about the evidence.

import { discoveryMeaning } from '#core/prompts/assistant/records';
import { followupToolGuide } from '#core/prompts/assistant/tools';
import { withReadableDeadlines } from '#shared/deadline-text';
import type { LocalFiles } from '../../local/files.ts';
import type { AssistantReply } from '../parts.ts';
import { discoveryHints, hintTitle, isSampleCut } from '../plan/index.ts';
import { coursesOfFiles, filesOfCourses, recordsOfCourses } from '../sources/index.ts';
import { discoveryQuery, type Evidence, LAST_ROUND, type Round, type Turn } from '../state.ts';
import type { MaterialAnswer } from './material-answer.ts';
import type { ReviewContext } from './review.ts';

/** An answer that waits for its review, with what the reviewer must see beside the evidence. */
export interface Draft extends Pick<ReviewContext, 'originalPdfs' | 'pageImages'> {
  draft: AssistantReply & Partial<MaterialAnswer>;
}

function isStored(files: LocalFiles, storagePath: string): boolean {
  try {
    return files.hasDocument(storagePath);
  } catch {
    return false; // an invalid path
  }
}

/** What a further lookup could find. */
function available(turn: Turn, round: Round) {
  const query = round.plan.fileQuery || discoveryQuery(turn);
  const records = recordsOfCourses(turn.parts, round.facts.courses);
  const files = filesOfCourses(turn.parts, coursesOfFiles(round.facts, round.courseIds));
  const recordHints = discoveryHints(records, query, 24, turn.previousSources);
  const fileHints = discoveryHints(files, query, 12, turn.previousSources);
  return {
    ...followupToolGuide,
    meaning: discoveryMeaning,
    recordsTotal: records.length,
    recordsTruncated: isSampleCut(recordHints, records.length),
    records: recordHints.map(({ courseId, kind, title, available }) => ({
      courseId,
      kind,
      title: hintTitle(title),
      available,
    })),
    localFilesTotal: files.length,
    localFilesTruncated: isSampleCut(fileHints, files.length),
    localFiles: fileHints.map(({ courseId, title, storagePath }) => ({
      courseId,
      title: hintTitle(title),
      physicallySaved: isStored(turn.parts.files, storagePath),
    })),
  };
}

const isEvent = (value: object): value is { id: string; extractionStatus: string } =>
  'extractionStatus' in value && 'id' in value;

/**
 * What the tools returned, as a model gets it. Several of them tell of the same event, which is told once; after that
 * its id stands for it.
 */
export function withoutRepeats<Tools extends object>(tools: Tools): Tools {
  const told = new Set<unknown>();
  const isNew = (key: unknown) => !told.has(key) && told.add(key);
  function copy(value: unknown): unknown {
    if (typeof value === 'string') return withReadableDeadlines(value);
    if (Array.isArray(value)) return value.map(copy);
    if (!(value instanceof Object)) return value;
    if (isEvent(value) && !isNew(value.id)) return { id: value.id };
    const members = Object.entries(value).filter(
      ([name, inner]) => name !== 'extractionStatusMeaning' || isNew(inner),
    );
    return Object.fromEntries(members.map(([name, inner]) => [name, copy(inner)]));
  }
  const payloads = Object.entries(tools).filter(
    ([, payload]) => !(payload instanceof Object) || isNew(payload),
  );
  return copy(Object.fromEntries(payloads)) as Tools;
}

export const evidenceContext = (turn: Turn, evidence: Evidence, round: Round): ReviewContext => ({
  question: turn.question,
  locale: turn.locale,
  scope: turn.scope,
  history: turn.history,
  needs: round.plan.informationNeeds,
  tools: withoutRepeats(evidence.tools),
  passages: evidence.passages,
  available: available(turn, round),
  attempted: turn.lookups.attempted,
  roundsRemaining: LAST_ROUND - round.number,
  selectedImage: turn.attachment,
  originalPdfs: [],
});
