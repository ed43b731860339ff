import { Trash2 } from 'lucide-react';
import type { MockExamListItem } from '#contracts/mock-exams';
import * as m from '#messages';
import { shortDate } from '#shared/date-texts';
import { IconButton } from '../../kit/Button.tsx';
import { Meter } from '../../kit/Choice.tsx';
import { Link } from '../../kit/Link.tsx';
import { MockExamBusySpinner } from '../../kit/MockExamBusySpinner.tsx';
import styles from './list.module.css';

function mockExamStatusBadge({ status, latestRun }: MockExamListItem) {
  if (latestRun?.status === 'submitted') return { text: m.my_exams_status_submitted(), tone: 'plain' };
  if (latestRun?.status === 'in_progress') return { text: m.my_exams_status_in_progress(), tone: 'accent' };
  if (status === 'generating') return { text: m.my_exams_status_generating(), tone: 'muted' };
  if (status === 'error') return { text: m.my_exams_status_error(), tone: 'danger' };
  return { text: m.my_exams_status_ready(), tone: 'muted' };
}

function Score({ run }: { run: MockExamListItem['latestRun'] }) {
  if (run?.status !== 'submitted' || run.correctCount === null || !run.gradableCount) return null;
  const score = m.my_exams_score({ correct: run.correctCount, total: run.gradableCount });
  return (
    <>
      <Meter label={score} percent={(run.correctCount / run.gradableCount) * 100} className={styles.meter} />
      {score}
    </>
  );
}

export function MockExamCard({ exam, onDelete }: { exam: MockExamListItem; onDelete(): void }) {
  const { id, title, questionCount: count } = exam;
  const [firstSource, ...more] = exam.sourceTitles;
  const badge = mockExamStatusBadge(exam);
  const isGenerating = exam.status === 'generating';
  const countText =
    count === 1 ? m.my_exams_question_count_one() : m.my_exams_question_count_other({ count });
  return (
    <li className={styles.exam}>
      <Link to="/mock-exams/$examId" params={{ examId: id }}>
        <span className={styles.name}>
          <strong>{title}</strong>
          <small>
            {more.length
              ? `${firstSource} · ${m.my_exams_sources_more({ count: more.length })}`
              : firstSource}
          </small>
        </span>
        <span className={styles.score}>
          <Score run={exam.latestRun} />
        </span>
        <span
          className={styles.fact}
        >{`${countText} · ${m.mock_exam_minutes({ count: exam.durationMinutes })}`}</span>
        <span className={styles.fact}>{shortDate(exam.createdAt) || exam.createdAt}</span>
        <span className={styles.status} data-tone={badge.tone}>
          {isGenerating && <MockExamBusySpinner />}
          {badge.text}
        </span>
      </Link>
      {!isGenerating && (
        <IconButton size="icon-sm" label={m.my_exams_delete({ title })} onClick={onDelete}>
          <Trash2 />
        </IconButton>
      )}
    </li>
  );
}
