import { useState } from 'react';
import * as m from '#messages';
import { ConfirmDialog } from '../kit/Dialog.tsx';

export interface Deletion {
  title: string;
  description: string;
  /** Reports its own failure. */
  run: () => Promise<unknown>;
}

/** A text of the form "Delete it? This follows." as a dialog's two lines. */
export function questionAndConsequence(words: string) {
  const end = words.lastIndexOf('? ') + 1;
  return { title: words.slice(0, end), description: words.slice(end + 1) };
}

/** `ask` takes the deletion as it is meant now, whatever changes while the student decides. */
export function useDeletion() {
  const [deletion, setDeletion] = useState<Deletion>();
  const [stage, setStage] = useState<'closed' | 'asking' | 'deleting'>('closed');

  function ask(asked: Deletion) {
    setDeletion(asked);
    setStage('asking');
  }

  async function confirm() {
    setStage('deleting');
    await deletion?.run();
    setStage('closed');
  }

  const dialog = (
    <ConfirmDialog
      open={stage !== 'closed'}
      onOpenChange={() => setStage('closed')}
      title={deletion?.title ?? ''}
      description={deletion?.description}
      confirmLabel={m.library_delete_selected()}
      destructive
      busy={stage === 'deleting'}
      onConfirm={confirm}
    />
  );
  return { ask, dialog };
}
