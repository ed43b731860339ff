import type { ComponentProps } from 'react';
import { classes } from './classes.ts';
import styles from './popup.module.css';

/** A row of tools that floats over an area; the caller places it. An `<hr />` parts its groups. */
export function FloatingBar({ className, ...props }: ComponentProps<'div'>) {
  return <div role="toolbar" className={classes(styles.floating, styles.bar, className)} {...props} />;
}
