import type { RefObject } from 'react';
import * as m from '#messages';
import { type Confirmation, useConfirmation } from '../kit/confirmation.tsx';

export type Deletion = Pick<Confirmation, 'title' | 'description' | 'run'>;

/** `focusAfter` takes the focus once the button that was pressed has gone. */
export function useDeletion(focusAfter: RefObject<HTMLElement | null>) {
  const { ask, dialog } = useConfirmation();
  const confirmLabel = m.library_delete_selected();
  return {
    dialog,
    ask: (deletion: Deletion) => ask({ ...deletion, confirmLabel, focusAfter, destructive: true }),
  };
}
