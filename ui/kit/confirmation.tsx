import { type RefObject, useState } from 'react';
import { ConfirmDialog } from './Dialog.tsx';

export interface Confirmation {
  title: string;
  description: string;
  confirmLabel: string;
  destructive?: boolean;
  /** Reports its own failure. The dialog stays until it has ended. */
  run: () => unknown;
  /** Takes the focus after a yes, for when the button that was pressed has gone by then. */
  focusAfter?: RefObject<HTMLElement | null>;
}

/** A text of the form "Delete it? This follows." as a dialog's two lines. */
export function questionAndConsequence(words: string) {
  const end = words.lastIndexOf('? ') + 1;
  return { title: words.slice(0, end), description: words.slice(end + 1) };
}

/** The action given to `ask` runs as it is, even if the screen changes while the student decides. */
export function useConfirmation() {
  const [asked, setAsked] = useState<Confirmation>();
  const [stage, setStage] = useState<'declined' | 'asking' | 'running' | 'done'>('declined');

  function ask(confirmation: Confirmation) {
    setAsked(confirmation);
    setStage('asking');
  }

  async function confirm() {
    if (stage !== 'asking') return; // the dialog is fading out
    setStage('running');
    await asked?.run();
    setStage('done');
  }

  const isOpen = stage === 'asking' || stage === 'running';
  // What goes while it is open goes with its whole screen, and the next one takes the focus.
  const finalFocus = !isOpen && (stage === 'done' ? asked?.focusAfter : undefined);
  const dialog = (
    <ConfirmDialog
      open={isOpen}
      onOpenChange={() => setStage('declined')}
      title={asked?.title ?? ''}
      description={asked?.description}
      confirmLabel={asked?.confirmLabel ?? ''}
      destructive={asked?.destructive}
      busy={stage === 'running'}
      finalFocus={finalFocus}
      onConfirm={confirm}
    />
  );
  return { ask, dialog };
}
