import { Check, type LucideIcon, X } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import styles from './Choice.module.css';
import { classes } from './classes.ts';

/** `reveal` is the right choice that wasn't chosen. */
export type ChoiceState = 'idle' | 'chosen' | 'correct' | 'incorrect' | 'reveal' | 'dim';

const verdictMarks: Partial<Record<ChoiceState, LucideIcon>> = {
  correct: Check,
  reveal: Check,
  incorrect: X,
};

interface ChoiceProps extends ComponentProps<'button'> {
  /** A letter or an icon. */
  mark: ReactNode;
  chosen: boolean;
  verdict?: ChoiceState;
}

/** The lettered answer of a question, and any choice that needs a sentence. */
export function Choice({ mark, chosen, verdict, className, children, ...props }: ChoiceProps) {
  const VerdictMark = verdict && verdictMarks[verdict];
  return (
    <button
      type="button"
      className={classes(styles.choice, className)}
      aria-pressed={chosen}
      data-answer-state={verdict}
      {...props}
    >
      <b aria-hidden data-answer-marker>
        {mark}
      </b>{' '}
      <span>{children}</span>
      {VerdictMark && <VerdictMark data-answer-status />}
    </button>
  );
}

/** Short choices as `Button`s; the chosen ones are `aria-pressed`. */
export function Chips({ children }: { children: ReactNode }) {
  return <div className={styles.chips}>{children}</div>;
}

interface FeedbackProps extends Pick<ComponentProps<'div'>, 'role' | 'className' | 'ref'> {
  verdict?: 'correct' | 'incorrect';
  title?: ReactNode;
  detail?: string;
  children: ReactNode;
}

/** Says whether an answer was right. */
export function Feedback({ verdict, title, detail, className, children, ...props }: FeedbackProps) {
  return (
    <div className={classes(styles.feedback, className)} data-verdict={verdict} {...props}>
      {title && <b>{title}</b>}
      {detail && <small>{detail}</small>}
      <div>{children}</div>
    </div>
  );
}

/** Back and forth through cards or questions, always in the bottom row. */
export function Pager({ children }: { children: ReactNode }) {
  return (
    <footer data-mivex-pager className={styles.pager}>
      {children}
    </footer>
  );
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
