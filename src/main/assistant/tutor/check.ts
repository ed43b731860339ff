import type { AssistantAnswerRecord } from '#contracts/assistant';
import { answerUrls } from '#shared/answer-urls';
import { verifyDraft } from '../answers/review.ts';
import { CitationValidationError, citationMarker } from '../citations/index.ts';
import { tutorAnswer } from './citations.ts';
import type { TutorEvidence, TutorTurn } from './state.ts';
import type { AnswerStep } from './step.ts';

/** A student acts on these, so they are reviewed whatever the model thinks of its answer. */
const officialClaim =
  /\b(?:deadline|due (?:on|by|at)|grading weight|must (?:submit|be submitted)|final exam (?:date|is on)|permission to collaborate)\b|마감|제출 기한|배점|시험 날짜/i;

function refuse(problem: string): never {
  throw new CitationValidationError(problem);
}

/** The answer as it is shown. Throws a `CitationValidationError` for what the model can correct. */
export async function checkAnswer(
  turn: TutorTurn,
  evidence: TutorEvidence,
  { text, basis, review }: AnswerStep,
): Promise<AssistantAnswerRecord> {
  const { sources, progress } = turn;
  const urls = answerUrls(text.replace(citationMarker, ' '));
  if (urls.length) progress.validate();
  if (!sources.verifyOpenFileUrls(urls)) refuse('Copy URLs exactly from the open PDF, or leave them out.');

  const answer = tutorAnswer(text, evidence.items, turn.document.id);
  const isCited = answer.citations.length > 0;
  const isOfficial =
    review ||
    evidence.lookup?.kind === 'records' ||
    officialClaim.test(text) ||
    officialClaim.test(turn.question);
  if (basis === 'sources' && !isCited) refuse('Cite the supplied evidence for any saved fact.');
  if (basis === 'limitation' && isCited) refuse('Use sources for a factual answer with citations.');
  if (basis === 'general' && isOfficial) refuse('An official answer needs evidence or a clear limitation.');
  await progress.measure('source-check', () => sources.current());

  // "I couldn't confirm that" claims nothing, unless the lookup found something that it passes over.
  if (isOfficial && (isCited || (review && evidence.lookup?.hasHits))) {
    if (!urls.length) progress.validate();
    const { decision, correction } = await progress.measure('review', () => reviewOf(turn, evidence, answer));
    if (decision !== 'accept') refuse(correction || 'The sources did not verify that answer.');
    sources.current();
  }
  return answer;
}

function reviewOf(turn: TutorTurn, { items }: TutorEvidence, answer: AssistantAnswerRecord) {
  const { model, question, history, context, document, locale } = turn;
  return verifyDraft(
    model,
    {
      question,
      locale,
      scope: { kind: 'document', id: document.id },
      history,
      needs: [],
      tools: {},
      passages: items.map(({ sourceId, title, excerpt, page }) => ({ sourceId, title, excerpt, page })),
      available: {},
      attempted: [],
      roundsRemaining: 0,
      pageImages: items.flatMap(({ image, page, annotated }) =>
        image && page ? { image, page, annotated } : [],
      ),
    },
    answer,
    context.signal,
  );
}
