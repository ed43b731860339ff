import { useNavigate } from '@tanstack/react-router';
import * as common from '#messages/common';
import { text } from '#messages/text';
import { useShortcutBindings } from '../data/shortcuts.ts';
import { Button } from '../kit/Button.tsx';
import { classes } from '../kit/classes.ts';
import { DialogActions, DialogHeaderBar, ModalDialogFrame } from '../kit/Dialog.tsx';
import { elementOnPage } from '../kit/element-on-page.ts';
import { ShortcutList } from '../settings/index.ts';
import styles from './ShortcutsDialog.module.css';

const customize = text('Customize in Settings', '설정에서 단축키 변경');

/** Open for as long as it is rendered. */
export function ShortcutsDialog({ onClose }: { onClose: () => void }) {
  const navigate = useNavigate();
  const bindings = useShortcutBindings();

  async function onCustomize() {
    onClose();
    await navigate({ to: '/settings', resetScroll: false });
    const section = await elementOnPage<HTMLDetailsElement>('#keyboard-shortcuts');
    if (!section) return;
    section.open = true;
    await elementOnPage('#keyboard-shortcuts li'); // only with its list is the page long enough to scroll
    section.querySelector('summary')?.focus();
    section.scrollIntoView({ block: 'start' });
  }

  return (
    <ModalDialogFrame open onOpenChange={onClose} className={classes('shortcut-dialog', styles.dialog)}>
      <DialogHeaderBar>{common.keyboardShortcuts()}</DialogHeaderBar>
      <div className={styles.list}>
        <ShortcutList bindings={bindings} />
      </div>
      <DialogActions>
        <Button variant="outline" onClick={onCustomize}>
          {customize()}
        </Button>
      </DialogActions>
    </ModalDialogFrame>
  );
}
