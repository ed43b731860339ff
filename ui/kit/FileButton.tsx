import { Upload } from 'lucide-react';
import { type ReactNode, useRef } from 'react';
import { Button } from './Button.tsx';
import { Spinner } from './Waiting.tsx';

interface FileButtonProps {
  accept: string;
  /** The last file is still being stored. */
  busy: boolean;
  onPick(file: File): void;
  children: ReactNode;
}

/** Lets the student pick one file. */
export function FileButton({ accept, busy, onPick, children }: FileButtonProps) {
  const input = useRef<HTMLInputElement>(null);
  return (
    <>
      <input
        ref={input}
        type="file"
        hidden
        accept={accept}
        onChange={({ target }) => {
          const [file] = target.files ?? [];
          target.value = ''; // or the same file could not be picked again
          if (file) onPick(file);
        }}
      />
      <Button variant="outline" size="sm" aria-disabled={busy} onClick={() => busy || input.current?.click()}>
        {busy ? <Spinner /> : <Upload />}
        {children}
      </Button>
    </>
  );
}
