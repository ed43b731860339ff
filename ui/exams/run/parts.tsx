// What the cover, the attempt, the results and the printed paper have in common.
import { FileDown } from 'lucide-react';
import { type ReactNode, useDeferredValue, useEffect, useRef } from 'react';
import type { MockExamQuestionView } from '#contracts/mock-exams';
import * as m from '#messages';
import { useStore } from '../../data/store.ts';
import { Button, type ButtonProps } from '../../kit/Button.tsx';
import { Notice } from '../../kit/Notice.tsx';
import { Spinner } from '../../kit/Waiting.tsx';
import styles from './exam.module.css';
import type { ExamVisit } from './exam-visit.ts';

/** Few questions are lower, and the title takes as much. */
const QUESTION_HEIGHT = 240;

/** The first screen doesn't wait for the formulas of all questions. */
export const useShownQuestions = (questions: MockExamQuestionView[]) =>
  questions.slice(0, useDeferredValue(questions.length, Math.floor(innerHeight / QUESTION_HEIGHT)));

interface ExamTitleProps {
  visit: ExamVisit;
  eyebrow?: string;
  children?: ReactNode;
}

/** Heads each stage of an exam. A new stage begins at its top, with the focus if that has gone with the last. */
export function ExamTitle({ visit, eyebrow, children }: ExamTitleProps) {
  const { exam, isFormatting } = useStore(visit);
  const heading = useRef<HTMLHeadingElement>(null);
  useEffect(() => {
    heading.current?.closest('main')?.scrollTo(0, 0);
    if (document.activeElement === document.body) heading.current?.focus({ preventScroll: true });
  }, []);
  return (
    <header className={styles.title}>
      {isFormatting && (
        <Notice className={styles.formatting} action={<Spinner />}>
          {m.mock_exam_formatting_content()} {m.mock_exam_formatting_content_hint()}
        </Notice>
      )}
      {eyebrow && <small>{eyebrow}</small>}
      <h1 ref={heading} tabIndex={-1}>
        {exam?.title}
      </h1>
      {children}
    </header>
  );
}

export function PrintButtons({
  visit,
  ...look
}: { visit: ExamVisit } & Pick<ButtonProps, 'variant' | 'size'>) {
  const { printing, isFormatting } = useStore(visit);
  const labels = { blank: m.mock_exam_print_blank, key: m.mock_exam_print_key };
  return (['blank', 'key'] as const).map((mode) => (
    <Button key={mode} {...look} aria-disabled={!!printing || isFormatting} onClick={() => visit.print(mode)}>
      {printing === mode ? <Spinner /> : <FileDown />}
      {printing === mode ? m.mock_exam_printing() : labels[mode]()}
    </Button>
  ));
}
