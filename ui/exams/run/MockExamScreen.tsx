import type { MockExamView } from '#contracts/mock-exams';
import * as m from '#messages';
import * as common from '#messages/common';
import { useStore } from '../../data/store.ts';
import { ButtonLink } from '../../kit/Button.tsx';
import { MockExamBusySpinner } from '../../kit/MockExamBusySpinner.tsx';
import { Notice, ScreenReaderTitle } from '../../kit/Notice.tsx';
import { Waiting } from '../../kit/Waiting.tsx';
import { loadFormulaFonts } from '../../markdown/index.ts';
import styles from './exam.module.css';
import { type ExamVisit, useExamVisit } from './exam-visit.ts';
import { MockExamAttempt } from './MockExamAttempt.tsx';
import { MockExamCover } from './MockExamCover.tsx';
import { MockExamResults } from './MockExamResults.tsx';
import { ExamTitle } from './parts.tsx';

void loadFormulaFonts();

const backToLibrary = () => (
  <ButtonLink to="/library" variant="outline" size="sm">
    {m.mock_exam_back_library()}
  </ButtonLink>
);

function MockExamStatusView({ visit, exam }: { visit: ExamVisit; exam: MockExamView }) {
  return (
    <div className={styles.column}>
      <ExamTitle visit={visit} />
      {exam.status === 'generating' ? (
        <p className={styles.generating}>
          <MockExamBusySpinner />
          {m.mock_exam_generating_hint()}
        </p>
      ) : (
        <Notice failed action={backToLibrary()}>
          {exam.error || m.mock_exam_err_generate()}
        </Notice>
      )}
    </div>
  );
}

function Stage({ visit, exam }: { visit: ExamVisit; exam: MockExamView }) {
  const { run } = exam;
  if (exam.status !== 'ready') return <MockExamStatusView visit={visit} exam={exam} />;
  if (!run) return <MockExamCover visit={visit} exam={exam} />;
  const Run = run.status === 'submitted' ? MockExamResults : MockExamAttempt;
  return <Run key={run.id} visit={visit} exam={exam} run={run} />;
}

/** Give it the exam's id as its key too. */
export function MockExamScreen({ examId }: { examId: string }) {
  const visit = useExamVisit(examId);
  const { exam, loadError } = useStore(visit);
  return (
    <div data-feature-page>
      {!exam && <ScreenReaderTitle>{common.myExams()}</ScreenReaderTitle>}
      {loadError && (
        <div className={styles.column}>
          <Notice failed action={backToLibrary()}>
            <b>{m.mock_exam_not_found()}</b> {loadError !== m.mock_exam_not_found() && loadError}
          </Notice>
        </div>
      )}
      {exam && <Stage visit={visit} exam={exam} />}
      {!exam && !loadError && <Waiting label={m.mock_exam_loading()} />}
    </div>
  );
}
