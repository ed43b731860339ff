import { annotationsMeaning } from '#core/prompts/assistant/records';
import { execute } from '../progress.ts';
import {
  type AnnotationEvidence,
  type AssistantSource,
  passageOf,
  type RetrievalHit,
  readAssistantAnnotations,
} from '../sources/index.ts';
import type { Evidence, Round, Turn } from '../state.ts';
import { type Draft, withoutRepeats } from './context.ts';
import { answerCourse } from './course.ts';

/** Takes the place of the course in the prompt, since the marks may come from several courses. */
export const localStudyContext = { title: 'Current local study context', lastSyncedAt: null };

export const annotationHits = (annotations?: AnnotationEvidence): RetrievalHit[] =>
  (annotations?.sources ?? []).flatMap((source) =>
    (source.pageTexts ?? []).map(({ page, text }) => ({
      source,
      page,
      excerpt: text,
      score: 1,
      position: 0,
    })),
  );

/** Adds what the student has marked in these documents to the evidence. */
export async function readMarks(
  turn: Turn,
  evidence: Evidence,
  round: Round,
  documents: AssistantSource[],
): Promise<void> {
  const { annotationPages: pages, annotationKind: kind } = round.plan;
  const annotations = await execute(turn, round, 'read_annotations', () =>
    readAssistantAnnotations(turn.parts, documents, turn.signal, { pages, kind }),
  );
  evidence.annotations = annotations;
  evidence.tools.read_annotations = {
    kind,
    requestedPages: pages,
    matchedDocuments: documents.length,
    truncated: annotations.truncated,
    unavailable: annotations.unavailable,
    meaning: annotationsMeaning,
  };
}

/** From the student's own ink, highlights and text boxes alone. */
export async function draftFromAnnotations(turn: Turn, evidence: Evidence, round: Round): Promise<Draft> {
  const { question, locale, signal, history } = turn;
  const { sources = [], images = [] } = evidence.annotations ?? {};
  const hits = annotationHits(evidence.annotations);
  evidence.passages = hits.map(passageOf);
  turn.timing.modelCalls++;
  const answer = await answerCourse(turn.parts, {
    course: localStudyContext,
    sources,
    question,
    locale,
    signal,
    history,
    appData: {
      ...withoutRepeats(evidence.tools),
      retrievalComplete: true,
      verificationFeedback: round.feedback,
    },
    coverage: { evidence: hits, pageImages: images, needs: [] },
  });
  return { draft: answer, pageImages: images };
}
