import { type ComponentProps, type ReactNode, useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import * as m from '#messages';
import type { LibraryFolder } from '../data/folders.ts';
import { Field } from '../kit/Field.tsx';
import { commitFolderName } from './edits.ts';

interface FolderNameFormProps extends ComponentProps<'form'> {
  folder: LibraryFolder;
  onEnd: () => void;
  /** What takes the form's place, and the focus with it when the student ends by keyboard. */
  successor: { current: HTMLElement | null };
  children?: ReactNode;
}

/** Enter and leaving it store the name; Escape keeps the old one. */
export function FolderNameForm({ folder, onEnd, successor, children, ...form }: FolderNameFormProps) {
  const field = useRef<HTMLInputElement>(null);
  const hasEnded = useRef(false);
  const [oldName] = useState(folder.name);
  useEffect(() => {
    field.current?.focus();
    field.current?.select();
  }, []);

  function end(name = field.current?.value ?? '') {
    if (hasEnded.current) return;
    hasEnded.current = true;
    commitFolderName(folder, name);
    onEnd();
  }

  function endAndReturnFocus(name?: string) {
    flushSync(() => end(name));
    successor.current?.focus();
  }

  return (
    <form
      {...form}
      onSubmit={(event) => {
        event.preventDefault();
        endAndReturnFocus();
      }}
      onBlur={({ currentTarget, relatedTarget }) => {
        // In another program, the student may only look something up: stores the name, but stays open.
        if (!document.hasFocus()) commitFolderName(folder, field.current?.value ?? '');
        else if (!currentTarget.contains(relatedTarget)) end();
      }}
      onKeyDown={({ key }) => key === 'Escape' && endAndReturnFocus(oldName)}
    >
      <Field
        ref={field}
        data-mivex-field
        aria-label={m.library_folder_name()}
        defaultValue={folder.name}
        maxLength={200}
      />
      {children}
    </form>
  );
}
