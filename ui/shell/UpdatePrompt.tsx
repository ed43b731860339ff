import { useEffect, useState } from 'react';
import { codeOf } from '#contracts/failures';
import type { UpdateInfo } from '#contracts/settings';
import * as m from '#messages';
import { checkForUpdate, downloadUpdate, restartToUpdate } from '../data/updates.ts';
import { ConfirmDialog } from '../kit/Dialog.tsx';
import { Spinner } from '../kit/Waiting.tsx';
import styles from './UpdatePrompt.module.css';

const statusTexts = {
  offered: null,
  downloading: m.desktop_update_downloading,
  waiting: m.desktop_update_waiting,
  'save-error': m.desktop_update_save_error,
  'site-error': m.desktop_update_site_error,
  'update-error': m.desktop_update_error,
};

type UpdateDialogStatus = keyof typeof statusTexts;

/** Offers a newer version, once. While it isn't `visible`, a download goes on. */
export function UpdatePrompt({ visible }: { visible: boolean }) {
  const [update, setUpdate] = useState<UpdateInfo | null>(null);
  const [status, setStatus] = useState<UpdateDialogStatus>('offered');
  useEffect(() => {
    checkForUpdate().then(setUpdate, () => setUpdate(null));
  }, []);

  async function restart() {
    try {
      setStatus('downloading');
      await downloadUpdate();
      setStatus('waiting');
      if (!(await restartToUpdate())) setStatus('save-error');
    } catch (error) {
      setStatus(codeOf(error) === 'siteStayed' ? 'site-error' : 'update-error');
    }
  }

  if (!update || !visible) return null;
  return <UpdateDialog update={update} status={status} onLater={() => setUpdate(null)} onRestart={restart} />;
}

interface UpdateDialogProps {
  update: UpdateInfo;
  status: UpdateDialogStatus;
  onLater: () => void;
  onRestart: () => void;
}

function UpdateDialog({ update, status, onLater, onRestart }: UpdateDialogProps) {
  const isBusy = status === 'downloading' || status === 'waiting';
  const statusText = statusTexts[status]?.();
  return (
    <ConfirmDialog
      open
      onOpenChange={onLater}
      title={m.desktop_update_title({ version: update.version })}
      description={m.desktop_update_description()}
      cancelLabel={m.desktop_update_later()}
      cancelVariant="outline"
      confirmLabel={m.desktop_update_restart()}
      busy={isBusy}
      onConfirm={onRestart}
    >
      {update.notes && (
        <>
          <h3 id="mivex-update-notes" className={styles.heading}>
            {m.desktop_update_changes()}
          </h3>
          <section aria-labelledby="mivex-update-notes" className={styles.notes}>
            {update.notes}
          </section>
        </>
      )}
      {statusText && (
        <p key={status} role={isBusy ? 'status' : 'alert'} className={styles.status}>
          {isBusy && <Spinner />}
          {statusText}
        </p>
      )}
    </ConfirmDialog>
  );
}
