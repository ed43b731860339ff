// One question to the tutor: open the file, serve at most two tools, check the answer, correct it once.
import type { AssistantAnswerRecord } from '#contracts/assistant';
import { tutorFeedback } from '#core/prompts/tutor';
import { text } from '#messages/text';
import { CitationValidationError } from '../citations/index.ts';
import { checkAnswer } from './check.ts';
import type { EvidenceItem } from './sources.ts';
import type { TutorEvidence, TutorTurn } from './state.ts';
import { type AnswerStep, generateAnswer, generateTutorStep, type TutorStep } from './step.ts';

const MAX_TOOL_STEPS = 2;

const searchingCourse = text('Searching saved course sources…', '저장된 수업 자료를 찾는 중…');
const openingPage = text('Opening the original page…', 'PDF 원본 페이지를 여는 중…');
const thisFile = text('this file', '이 파일');
const thisFileAndCourse = text('this file or the course sources I checked', '이 파일과 확인한 수업 자료');
const tutorUnverifiedReply = text(
  'I couldn’t verify an answer from {scope}. If you know the relevant page, select it in the PDF and ask again.',
  '{scope}에서 답을 확인하지 못했어요. 관련 페이지를 알고 있다면 PDF에서 해당 부분을 선택해 다시 질문해 주세요.',
);

export async function runTutorTurn(turn: TutorTurn): Promise<AssistantAnswerRecord> {
  const { model, context, sources, progress } = turn;
  const [items] = await Promise.all([
    progress.measure('open-file', () => sources.openFile(turn.question, turn.page)),
    progress.measure('model-setup', () => model.prepare(context)),
  ]);
  const evidence: TutorEvidence = { items, feedback: '', ranges: new Set() };

  const first = await checkAnswer(turn, evidence, await draftWithTools(turn, evidence)).catch(asProblem);
  if (!(first instanceof CitationValidationError)) return first;
  progress.revise();
  evidence.feedback = tutorFeedback.correction(first.message);
  const second = await checkAnswer(turn, evidence, await generateAnswer(turn, evidence)).catch(asProblem);
  if (!(second instanceof CitationValidationError)) return second;
  const scope = (evidence.lookup ? thisFileAndCourse : thisFile)({}, turn);
  return { text: tutorUnverifiedReply({ scope }, turn), citations: [], lastSyncedAt: null };
}

function asProblem(error: unknown): CitationValidationError {
  if (error instanceof CitationValidationError) return error;
  throw error;
}

async function draftWithTools(turn: TutorTurn, evidence: TutorEvidence): Promise<AnswerStep> {
  for (let served = 0; served < MAX_TOOL_STEPS && !evidence.lookup; served++) {
    const step = await generateTutorStep(turn, evidence);
    if (step.action === 'answer') return step;
    evidence.feedback = await serve(turn, evidence, step);
  }
  return generateAnswer(turn, evidence);
}

/** Adds what the step asks for to the evidence, and returns what the model is told about it. */
async function serve(
  { sources, progress }: TutorTurn,
  evidence: TutorEvidence,
  step: Exclude<TutorStep, AnswerStep>,
): Promise<string> {
  const { items, ranges } = evidence;
  switch (step.action) {
    case 'course_lookup': {
      progress.add('checking', searchingCourse());
      const lookup = () => sources.lookup(step.query, step.kind);
      const hits = await progress.measure(`course-${step.kind}`, lookup, ({ length }) => length);
      items.push(...hits);
      evidence.lookup = { kind: step.kind, hasHits: hits.length > 0 };
      return hits.length ? tutorFeedback.lookupFound : tutorFeedback.lookupFoundNothing;
    }
    case 'read_page':
      if (!sources.hasPage(step.page)) return tutorFeedback.pagesOutside;
      if (items.some(({ page, image }) => image && page === step.page)) return tutorFeedback.lookupRepeated;
      progress.add('checking', openingPage());
      items.push(await progress.measure('original-page', () => sources.pageImage(step.page)));
      return evidence.feedback;
    case 'read_file': {
      const range = `${step.page}–${step.endPage}`;
      if (ranges.has(range)) return tutorFeedback.pagesRepeated;
      ranges.add(range);
      const pages = await progress.measure('file-pages', () =>
        sources.readFilePages(step.page, step.endPage),
      );
      for (const page of pages) addPage(items, page);
      return pages.length ? tutorFeedback.pagesRead(range) : tutorFeedback.pagesOutside;
    }
  }
}

/** A page that was shortened makes way for its fuller text, under the same handle. */
function addPage(items: EvidenceItem[], read: EvidenceItem): void {
  const isSamePage = ({ sourceId, page }: EvidenceItem) => sourceId === read.sourceId && page === read.page;
  const shortened = items.findIndex((item) => isSamePage(item) && item.partial);
  if (shortened >= 0) items[shortened] = read;
  else if (!items.some((item) => isSamePage(item) && item.excerpt === read.excerpt)) items.push(read);
}
