import type { MockExamQuestionView, MockExamView } from '#contracts/mock-exams';

export type ResultStatus = 'correct' | 'incorrect' | 'review';

const isWritten = ({ type }: MockExamQuestionView) => type === 'free_response';

export const hasWrittenQuestions = ({ questions }: MockExamView) => questions.some(isWritten);

/** Also a blank may need the model, when it was filled in with other words than the key's. */
const needsModel = ({ run }: MockExamView, question: MockExamQuestionView) =>
  isWritten(question) || run?.answers[question.id]?.correct === null;

export const needsWrittenGrading = (exam: MockExamView) =>
  exam.run?.status === 'submitted' &&
  exam.run.gradableCount !== exam.run.totalCount &&
  exam.questions.some((question) => needsModel(exam, question));

/** "review" while the model has yet to grade it. No answer is a wrong one. */
export function resultStatus(exam: MockExamView, question: MockExamQuestionView): ResultStatus {
  if (needsModel(exam, question) && needsWrittenGrading(exam)) return 'review';
  return exam.run?.answers[question.id]?.correct ? 'correct' : 'incorrect';
}

/** Of the questions graded so far. Nothing where each counts one point, as their number then says the same. */
export function pointsOf(exam: MockExamView): { earned: number; total: number } | undefined {
  const graded = exam.questions.filter((question) => resultStatus(exam, question) !== 'review');
  const sum = (questions: MockExamQuestionView[]) => questions.reduce((all, { points }) => all + points, 0);
  const correct = graded.filter((question) => resultStatus(exam, question) === 'correct');
  return graded.some(({ points }) => points !== 1) ? { earned: sum(correct), total: sum(graded) } : undefined;
}
