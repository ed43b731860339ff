import * as m from '#messages';
import { type Confirmation, useConfirmation } from '../kit/confirmation.tsx';

export type Deletion = Pick<Confirmation, 'title' | 'description' | 'run'>;

export function useDeletion() {
  const { ask, dialog } = useConfirmation();
  const confirmLabel = m.library_delete_selected();
  return { dialog, ask: (deletion: Deletion) => ask({ ...deletion, confirmLabel, destructive: true }) };
}
