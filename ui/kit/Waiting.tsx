import type { ComponentProps, ReactNode } from 'react';
import * as common from '#messages/common';
import { classes } from './classes.ts';
import styles from './Waiting.module.css';

export function Spinner() {
  return <span aria-hidden className={styles.spinner} />;
}

/** A grey shape in the place of something that is on its way. */
export function Skeleton({ className, ...props }: ComponentProps<'span'>) {
  return <span className={classes(styles.skeleton, className)} {...props} />;
}

/** Study material is being made; the `fine` ones stand beside a line of text. */
export function Dots({ fine }: { fine?: boolean }) {
  const side = fine ? 4 : 3;
  const places = Array.from({ length: side * side }, (_, place) => place);
  // A wave from the left, led by the middle row.
  const delay = (place: number) =>
    ((place % side) + Math.abs(Math.floor(place / side) - (side - 1) / 2)) * 90;
  return (
    <span aria-hidden className={styles.dots} data-fine={fine || undefined}>
      {places.map((place) => (
        <b key={place} style={{ animationDelay: `${delay(place)}ms` }} />
      ))}
    </span>
  );
}

interface WaitingProps {
  label?: string;
  className?: string;
  /** The shapes of what comes. */
  children?: ReactNode;
}

/** Nothing for 300 ms, then a spinner with its text, after 800 ms the shapes. */
export function Waiting({ label = common.loading(), className, children }: WaitingProps) {
  return (
    <div role="status" className={classes(styles.waiting, className)}>
      <div className={styles.words}>
        <Spinner />
        {label}
      </div>
      {children && (
        <div aria-hidden className={styles.shapes}>
          {children}
        </div>
      )}
    </div>
  );
}
