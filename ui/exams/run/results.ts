import type { MockExamQuestionView, MockExamView } from '#contracts/mock-exams';

export type ResultStatus = 'correct' | 'incorrect' | 'review';

const isWritten = ({ type }: MockExamQuestionView) => type === 'free_response';

export const hasWrittenQuestions = ({ questions }: MockExamView) => questions.some(isWritten);

export const needsWrittenGrading = (exam: MockExamView) =>
  exam.run?.status === 'submitted' &&
  exam.run.gradableCount !== exam.run.totalCount &&
  hasWrittenQuestions(exam);

/** "review" while the model has yet to grade it. No answer is a wrong one. */
export function resultStatus(exam: MockExamView, question: MockExamQuestionView): ResultStatus {
  if (isWritten(question) && needsWrittenGrading(exam)) return 'review';
  return exam.run?.answers[question.id]?.correct ? 'correct' : 'incorrect';
}
