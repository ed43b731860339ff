import { Clock, PenLine } from 'lucide-react';
import type { MockExamView } from '#contracts/mock-exams';
import * as m from '#messages';
import { useStore } from '../../data/store.ts';
import { SectionTitle } from '../../kit/Page.tsx';
import { Spinner } from '../../kit/Waiting.tsx';
import { ExamMarkdown } from '../../markdown/index.ts';
import cover from './cover.module.css';
import styles from './exam.module.css';
import type { ExamVisit } from './exam-visit.ts';
import { ExamTitle, PrintButtons } from './parts.tsx';

const ways = {
  timed: { Icon: Clock, label: m.mock_exam_start_timed, hint: m.mock_exam_timed_hint },
  untimed: { Icon: PenLine, label: m.mock_exam_start_untimed, hint: m.mock_exam_untimed_hint },
};

function ExamStartOption({ visit, way }: { visit: ExamVisit; way: keyof typeof ways }) {
  const { starting } = useStore(visit);
  const { Icon, label, hint } = ways[way];
  return (
    <button
      type="button"
      className={cover.way}
      data-way={way}
      aria-disabled={!!starting}
      onClick={() => visit.start(way === 'timed')}
    >
      <b>{label()}</b>
      {starting === way ? <Spinner /> : <Icon />}
      <small>{hint()}</small>
    </button>
  );
}

export function MockExamCover({ visit, exam }: { visit: ExamVisit; exam: MockExamView }) {
  const { sources, questionCount: questions, durationMinutes: minutes, instructions } = exam;
  const count = exam.paperTitles.length;
  const styledBy = count === 1 ? m.mock_exam_styled_by_one() : m.mock_exam_styled_by_other({ count });
  return (
    <div className={styles.column}>
      <ExamTitle visit={visit} eyebrow={m.mock_exam_ready_eyebrow()}>
        <p>{m.mock_exam_sources_summary({ lectures: sources.length, questions, minutes })}</p>
      </ExamTitle>
      <div className={cover.ways}>
        <ExamStartOption visit={visit} way="timed" />
        <ExamStartOption visit={visit} way="untimed" />
      </div>
      {instructions && <ExamMarkdown className={styles.instructions}>{instructions}</ExamMarkdown>}
      <section className={cover.sources}>
        <SectionTitle action={count > 0 && <small>{styledBy}</small>}>
          {m.mock_exam_sources_label()}
        </SectionTitle>
        <ol>
          {sources.map(({ id, title }, position) => (
            <li key={id}>
              <span>{position + 1}.</span> {title}
            </li>
          ))}
        </ol>
      </section>
      <div className={styles.buttons}>
        <PrintButtons visit={visit} variant="outline" />
      </div>
    </div>
  );
}
