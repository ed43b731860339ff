import type { MockExamQuestionView, MockExamView } from '#contracts/mock-exams';
import * as m from '#messages';
import { Feedback } from '../../kit/Choice.tsx';
import { ExamMarkdown } from '../../markdown/index.ts';
import { exportStudyPdf, letterAt } from '../../material/index.ts';
import styles from './print.module.css';
import { ExamQuestionHead, ExamResponse, LetteredOption } from './question-texts.tsx';

export type PrintMode = 'blank' | 'key';

function PrintedQuestion({ question, mode }: { question: MockExamQuestionView; mode: PrintMode }) {
  const { type, options, answer, rationale } = question;
  const lines = type === 'fill_blank' ? [1] : [1, 2, 3, 4, 5];
  return (
    <section className={styles.question}>
      <ExamQuestionHead question={question} />
      {options.map((option, position) => (
        <LetteredOption key={letterAt(position)} letter={letterAt(position)} option={option} />
      ))}
      {mode === 'blank' && !options.length && lines.map((line) => <div key={line} className={styles.line} />)}
      {mode === 'key' && (
        <Feedback title={m.mock_exam_correct_answer()} className={styles.key}>
          <ExamResponse question={question} text={answer} />
          {rationale && <ExamMarkdown className={styles.rationale}>{rationale}</ExamMarkdown>}
        </Feedback>
      )}
    </section>
  );
}

function MockExamPrintSheet({ exam, mode }: { exam: MockExamView; mode: PrintMode }) {
  return (
    <div className={styles.sheet}>
      <div className={styles.heading}>
        <span>{m.mock_exam_preview_questions({ count: exam.questionCount })}</span>
        <span>{m.mock_exam_preview_duration({ count: exam.durationMinutes })}</span>
        <span>{m.mock_exam_print_name()}</span>
      </div>
      {exam.instructions && <ExamMarkdown>{exam.instructions}</ExamMarkdown>}
      {exam.questions.map((question) => (
        <PrintedQuestion key={question.id} question={question} mode={mode} />
      ))}
    </div>
  );
}

export const printExam = (exam: MockExamView, mode: PrintMode): Promise<void> =>
  exportStudyPdf(
    mode === 'key' ? `${exam.title}-answer-key` : exam.title,
    exam.title,
    <MockExamPrintSheet exam={exam} mode={mode} />,
  );
