import type { MouseEventHandler, ReactNode } from 'react';
import { classes } from '../kit/classes.ts';
import styles from './blocks.module.css';

interface StudyArtifactHeaderProps {
  /** Names what is open. */
  context?: ReactNode;
  actions?: ReactNode;
  className?: string;
  onClick?: MouseEventHandler;
}

/** The panel's second row. It stays when empty, so that its hairline meets the PDF's. */
export function StudyArtifactHeader({ context, actions, className, ...events }: StudyArtifactHeaderProps) {
  return (
    <div className={classes(styles.header, className)} data-study-artifact-header {...events}>
      <div className={styles.context}>{context}</div>
      {actions && <div className={styles.actions}>{actions}</div>}
    </div>
  );
}

export function StudyArtifactTitle({ label }: { label: string }) {
  return (
    <span className={styles.title} title={label}>
      {label}
    </span>
  );
}
