import type { ComponentProps, ReactNode } from 'react';
import * as common from '#messages/common';
import { Button } from './Button.tsx';
import { classes } from './classes.ts';
import styles from './Notice.module.css';

interface Message {
  /** One button, with which the student can go on. */
  action?: ReactNode;
  className?: string;
  children: ReactNode;
}

/** Stands in the page, above the content that it is about. */
export function Notice({ failed, action, className, children }: Message & { failed?: boolean }) {
  return (
    <div role={failed ? 'alert' : 'status'} className={classes(styles.notice, className)}>
      <p>{children}</p>
      {action}
    </div>
  );
}

interface LoadFailureProps extends Omit<Message, 'action'> {
  reason?: string;
  /** The button's text. */
  label?: string;
  onRetry: () => void;
}

export function LoadFailure({
  reason,
  label = common.retry(),
  onRetry,
  className,
  children,
}: LoadFailureProps) {
  const retry = (
    <Button variant="outline" size="sm" onClick={() => onRetry()}>
      {label}
    </Button>
  );
  return (
    <Notice failed action={retry} className={className}>
      {children}
      {reason && <small className={styles.reason}>{reason}</small>}
    </Notice>
  );
}

export function EmptyState({ icon, action, className, children }: Message & { icon?: ReactNode }) {
  return (
    <div className={classes(styles.empty, className)}>
      {icon}
      <p>{children}</p>
      {action}
    </div>
  );
}

/** A state is a word; its colour only says how much it matters. */
export function StateWord({
  tone,
  children,
}: {
  tone?: 'warning' | 'danger' | 'success';
  children: ReactNode;
}) {
  return (
    <span className={styles.state} data-tone={tone}>
      {children}
    </span>
  );
}

export function ScreenReaderText(props: Omit<ComponentProps<'span'>, 'className'>) {
  return <span className={styles.hidden} data-mivex-not-copied {...props} />;
}

/** Names a screen that shows no title. */
export function ScreenReaderTitle({ children }: { children: string }) {
  return <h1 className={styles.hidden}>{children}</h1>;
}
