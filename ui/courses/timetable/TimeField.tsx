import { type KeyboardEvent, type MouseEvent, useState } from 'react';
import { Field } from '../../kit/Field.tsx';
import { readTime } from './read-time.ts';

interface TimeFieldProps {
  'aria-label': string;
  'aria-invalid'?: boolean;
  /** HH:MM, or the student's words where they are no time. */
  value: string;
  /** For the end of a class. */
  start?: string;
  onValueChange: (time: string) => void;
}

/** A click selects the time, as the Tab key does, so that what is typed takes its place. The next click sets the caret. */
function selectOnArrival(press: MouseEvent<HTMLInputElement>) {
  if (press.currentTarget === document.activeElement) return;
  press.preventDefault();
  press.currentTarget.select();
}

/** A time that no further digit can follow. The form answers to it at once, not only after the field is left. */
const wholeTime = /^(?:\d?\d:|\d\d|[3-9])\d\d$/;

/** The browser's own writes AM and PM in the system's language. */
export function TimeField({ value, start, onValueChange, ...label }: TimeFieldProps) {
  const [typed, setTyped] = useState<string>();
  function type(words: string) {
    setTyped(words);
    if (wholeTime.test(words)) accept(words);
  }
  const accept = (words: string) => onValueChange(readTime(words, start) ?? words);
  function finish() {
    if (typed) accept(typed);
    setTyped(undefined);
  }
  return (
    <Field
      {...label}
      inputMode="numeric"
      value={typed ?? value}
      onMouseDown={selectOnArrival}
      onChange={({ target }) => type(target.value)}
      onBlur={finish}
      onKeyDown={({ key }: KeyboardEvent) => key === 'Enter' && finish()}
    />
  );
}
