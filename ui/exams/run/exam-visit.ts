import { useEffect, useState } from 'react';
import type { MockExamView } from '#contracts/mock-exams';
import { gradingMessage, toUserMessage } from '#contracts/model-failures';
import * as m from '#messages';
import { EXAM_POLL_MS } from '../../data/mock-exams.ts';
import { trackLongWork } from '../../data/pending-saves.ts';
import { Store, useStore } from '../../data/store.ts';
import {
  gradeMockExamWritten,
  loadMockExam,
  revealMockExamAnswers,
  startMockExam,
  upgradeMockExamRichContent,
} from '../../data/study-services.ts';
import { hasChatGpt } from '../../kit/chatgpt-gate.ts';
import { toast } from '../../kit/toast.tsx';
import { type PrintMode, printExam } from './print.tsx';
import { needsWrittenGrading } from './results.ts';

interface VisitState {
  exam?: MockExamView;
  loadError?: string;
  starting?: 'timed' | 'untimed';
  printing?: PrintMode;
  isGrading?: boolean;
  isFormatting?: boolean;
}

/** By run. A student who comes back finds the grading still at work. */
const gradings = new Map<string, ReturnType<typeof gradeMockExamWritten>>();

function gradingOf(runId: string) {
  const grading =
    gradings.get(runId) ??
    trackLongWork('writing', gradeMockExamWritten({ data: { runId } })).finally(() => gradings.delete(runId));
  gradings.set(runId, grading);
  return grading;
}

/** One exam while its screen is open: all but the answers of a run in progress. */
export class ExamVisit extends Store<VisitState> {
  readonly #examId: string;
  #loads = 0;
  #hasAskedForUpgrade = false;

  constructor(examId: string) {
    super({});
    this.#examId = examId;
  }

  /** Ignores its result if a newer load, a start or a submission has begun meanwhile: it would show an old state. */
  load = async (): Promise<void> => {
    const load = ++this.#loads;
    const answer = await loadMockExam({ data: { examId: this.#examId } }).catch(() => undefined);
    if (load !== this.#loads) return;
    if (answer && 'exam' in answer) {
      this.set({ exam: answer.exam, loadError: undefined });
      if (answer.exam.status === 'ready' && answer.exam.needsRichContentUpgrade) this.#upgrade();
      if (answer.exam.run && gradings.has(answer.exam.run.id)) this.gradeWritten();
    } else if (answer || this.state.exam?.status !== 'generating') {
      this.set({ loadError: answer?.error ?? m.mock_exam_not_found() });
    }
  };

  async start(timed: boolean): Promise<void> {
    if (this.state.starting) return;
    this.set({ starting: timed ? 'timed' : 'untimed' });
    const answer = await startMockExam({ data: { examId: this.#examId, timed } }).catch(() => ({
      error: m.err_generic(),
    }));
    const { exam } = this.state;
    if ('error' in answer) toast.error(answer.error);
    else if (exam) {
      this.#loads++;
      const questions = exam.questions.map(
        ({ answer: _answer, rationale: _rationale, ...question }) => question,
      );
      this.set({ exam: { ...exam, questions, run: answer.run } });
    }
    this.set({ starting: undefined });
  }

  showResults = async (): Promise<void> => {
    await this.load();
    this.gradeWritten();
  };

  gradeWritten = async (): Promise<void> => {
    const { exam, isGrading } = this.state;
    if (!exam?.run || !needsWrittenGrading(exam) || isGrading) return;
    const id = `mock-exam-grading:${exam.run.id}`;
    this.set({ isGrading: true });
    if (!(await hasChatGpt('gradingNeedsChatGpt'))) return this.set({ isGrading: false });
    const answer = await gradingOf(exam.run.id).catch((error) => ({ error: gradingMessage(error) }));
    if ('error' in answer) toast.error(answer.error, { id });
    else {
      toast.dismiss(id);
      await this.load();
    }
    this.set({ isGrading: false });
  };

  /** The key's answers are fetched for the print alone, and not kept. */
  async print(mode: PrintMode): Promise<void> {
    const { exam, printing, isFormatting } = this.state;
    if (!exam || printing || isFormatting) return;
    this.set({ printing: mode });
    try {
      const printed = mode === 'key' ? await revealMockExamAnswers({ data: { examId: exam.id } }) : undefined;
      if (printed && 'error' in printed) toast.error(printed.error);
      else await printExam({ ...exam, questions: printed?.questions ?? exam.questions }, mode);
    } catch {
      toast.error(m.mock_exam_pdf_error());
    }
    this.set({ printing: undefined });
  }

  async #upgrade(): Promise<void> {
    if (this.#hasAskedForUpgrade) return;
    this.#hasAskedForUpgrade = true;
    this.set({ isFormatting: true });
    const answer = await upgradeMockExamRichContent({ data: { examId: this.#examId } }).catch((error) => ({
      error: toUserMessage(error, m.mock_exam_err_format()),
    }));
    if ('error' in answer) toast.error(answer.error);
    else await this.load();
    this.set({ isFormatting: false });
  }
}

export function useExamVisit(examId: string): ExamVisit {
  const [visit] = useState(() => new ExamVisit(examId));
  const isGenerating = useStore(visit).exam?.status === 'generating';
  useEffect(() => void visit.load(), [visit]);
  useEffect(() => {
    const timer = isGenerating ? setInterval(visit.load, EXAM_POLL_MS) : undefined;
    return () => clearInterval(timer);
  }, [visit, isGenerating]);
  return visit;
}
