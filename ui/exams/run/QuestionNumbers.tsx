import { type KeyboardEvent, useEffect, useState } from 'react';
import type { MockExamQuestionView } from '#contracts/mock-exams';
import * as m from '#messages';
import { moveFocus } from '../../kit/keyboard.ts';
import styles from './exam.module.css';

const elementId = ({ id }: MockExamQuestionView) => `question-${id}`;

/** Makes an element the place that a question's number leads to. */
export const questionAnchor = (question: MockExamQuestionView) => ({ id: elementId(question), tabIndex: -1 });

function goTo(question: MockExamQuestionView): void {
  const element = document.getElementById(elementId(question));
  element?.scrollIntoView();
  element?.focus({ preventScroll: true });
}

/** The question that has the focus while that is in view, else the first one in view. */
function currentOf(questions: MockExamQuestionView[]): number {
  const inView = questions.flatMap((question) => {
    const element = document.getElementById(elementId(question));
    const box = element?.getBoundingClientRect();
    const isInView = box && box.bottom > innerHeight / 5 && box.top < innerHeight;
    return isInView
      ? { position: question.position, hasFocus: element?.contains(document.activeElement) }
      : [];
  });
  return (inView.find(({ hasFocus }) => hasFocus) ?? inView[0])?.position ?? 0;
}

function useCurrentPosition(questions: MockExamQuestionView[]): number {
  const [current, setCurrent] = useState(0);
  useEffect(() => {
    const shown = new AbortController();
    for (const name of ['scroll', 'focusin']) {
      addEventListener(name, () => setCurrent(currentOf(questions)), { capture: true, signal: shown.signal });
    }
    return () => shown.abort();
  }, [questions]);
  return current;
}

const moveThroughNumbers = (event: KeyboardEvent<HTMLElement>) =>
  moveFocus(event, [...event.currentTarget.querySelectorAll('button')], { sideways: true });

interface QuestionNumbersProps {
  questions: MockExamQuestionView[];
  /** How a number is drawn, and the same in words for screen readers. */
  markOf(question: MockExamQuestionView): { look: string; label: string };
}

/** Stands beside the paper. It is one stop of the Tab key; the arrows move within it. */
export function QuestionNumbers({ questions, markOf }: QuestionNumbersProps) {
  const current = useCurrentPosition(questions);
  return (
    <nav
      aria-label={m.study_questions_navigation()}
      className={styles.numbers}
      onKeyDown={moveThroughNumbers}
    >
      {questions.map((question) => {
        const { id, position } = question;
        const { look, label } = markOf(question);
        return (
          <button
            key={id}
            type="button"
            aria-label={`${m.study_questions_go_to({ question: position + 1 })} — ${label}`}
            aria-current={position === current ? 'step' : undefined}
            tabIndex={position === current ? 0 : -1}
            data-look={look}
            onClick={() => goTo(question)}
          >
            {position + 1}
          </button>
        );
      })}
    </nav>
  );
}
