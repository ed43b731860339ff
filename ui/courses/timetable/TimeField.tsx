import { type KeyboardEvent, useState } from 'react';
import { Field } from '../../kit/Field.tsx';

/** Reads 9, 930, 9:30 and 09.30. */
function readTime(words: string): string | undefined {
  const [, hour, minute = '00'] = /^(\d\d?)(?:\D?(\d\d))?$/.exec(words.trim()) ?? [];
  return Number(hour) < 24 && Number(minute) < 60 ? `${hour?.padStart(2, '0')}:${minute}` : undefined;
}

interface TimeFieldProps {
  'aria-label': string;
  'aria-invalid'?: boolean;
  /** HH:MM */
  value: string;
  onValueChange: (time: string) => void;
}

/** The browser's own writes AM and PM in the system's language. */
export function TimeField({ value, onValueChange, ...label }: TimeFieldProps) {
  const [typed, setTyped] = useState<string>();
  function type(words: string) {
    setTyped(words);
    if (words.length === 'HH:MM'.length) accept(words);
  }
  function accept(words: string) {
    const time = readTime(words);
    if (time) onValueChange(time);
  }
  function finish() {
    if (typed) accept(typed);
    setTyped(undefined);
  }
  return (
    <Field
      {...label}
      inputMode="numeric"
      value={typed ?? value}
      onChange={({ target }) => type(target.value)}
      onBlur={finish}
      onKeyDown={({ key }: KeyboardEvent) => key === 'Enter' && finish()}
    />
  );
}
