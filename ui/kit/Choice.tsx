import { Check, X } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import styles from './Choice.module.css';
import { classes } from './classes.ts';

const verdictMarks = { correct: <Check />, reveal: <Check />, incorrect: <X />, dim: null };

interface ChoiceProps extends ComponentProps<'button'> {
  /** A letter or an icon. */
  mark: ReactNode;
  chosen: boolean;
  verdict?: keyof typeof verdictMarks;
}

/** The lettered answer of a question, and any choice that needs a sentence. */
export function Choice({ mark, chosen, verdict, className, children, ...props }: ChoiceProps) {
  return (
    <button
      type="button"
      className={classes(styles.choice, className)}
      aria-pressed={chosen}
      data-answer-state={verdict}
      {...props}
    >
      <b>{mark}</b>
      <span>{children}</span>
      {verdict && verdictMarks[verdict]}
    </button>
  );
}

/** Short choices as `Button`s; the chosen ones are `aria-pressed`. */
export function Chips({ children }: { children: ReactNode }) {
  return <div className={styles.chips}>{children}</div>;
}

interface FeedbackProps {
  verdict?: 'correct' | 'incorrect';
  title: string;
  detail?: string;
  children: ReactNode;
}

/** What came of an answer. */
export function Feedback({ verdict, title, detail, children }: FeedbackProps) {
  return (
    <div role="status" className={styles.feedback} data-verdict={verdict}>
      <b>{title}</b>
      {detail && <small>{detail}</small>}
      <div>{children}</div>
    </div>
  );
}

/** Back and forth through cards or questions, always in the bottom row. */
export function Pager({ children }: { children: ReactNode }) {
  return <footer className={styles.pager}>{children}</footer>;
}

interface StepsProps {
  label: string;
  steps: readonly ('open' | 'done' | 'correct' | 'incorrect')[];
  current: number;
  className?: string;
}

/** A task in pieces: the cards of a deck, the questions of a set. */
export function Steps({ label, steps, current, className }: StepsProps) {
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuemin={1}
      aria-valuemax={steps.length}
      aria-valuenow={current + 1}
      className={classes(styles.steps, className)}
    >
      {[...steps.entries()].map(([place, step]) => (
        <span key={place} data-step={step} data-current={place === current || undefined} />
      ))}
    </div>
  );
}

export function Meter({ label, percent, className }: { label: string; percent: number; className?: string }) {
  return (
    <span
      role="progressbar"
      aria-label={label}
      aria-valuenow={Math.round(percent)}
      className={classes(styles.meter, className)}
      style={{ '--value': `${percent}%` }}
    />
  );
}
