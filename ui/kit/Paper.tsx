import type { ComponentProps } from 'react';
import { classes } from './classes.ts';
import styles from './Paper.module.css';

/** White in both themes. A `preview` shows the top of its page in a 4:3 box, a slide in the middle. */
export function Paper({ preview, className, ...props }: ComponentProps<'span'> & { preview?: boolean }) {
  return <span className={classes(styles.paper, className)} data-preview={preview || undefined} {...props} />;
}
