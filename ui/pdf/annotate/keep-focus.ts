import type { MouseEvent } from 'react';

/** For a control whose press must leave the caret, or the selected words, where they are. */
export const keepFocus = (event: MouseEvent) => event.preventDefault();
