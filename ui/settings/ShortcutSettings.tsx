import { useEffect, useState } from 'react';
import * as common from '#messages/common';
import { text } from '#messages/text';
import {
  loadShortcuts,
  saveShortcuts,
  setShortcutRecording,
  useShortcutBindings,
} from '../data/shortcuts.ts';
import { Notice } from '../kit/Notice.tsx';
import { DisclosureSummary } from '../kit/Page.tsx';
import { ShortcutList } from './ShortcutList.tsx';
import styles from './shortcuts.module.css';

const notLoaded = text('Could not load shortcuts.', '단축키를 불러오지 못했어요.');

/** The frame opens it by its id. */
export function ShortcutSettingsSection() {
  const [isOpen, setOpen] = useState(false);
  return (
    <details
      id="keyboard-shortcuts"
      aria-labelledby="keyboard-shortcuts-title"
      className={styles.section}
      onToggle={(event) => setOpen(event.currentTarget.open)}
    >
      <DisclosureSummary>
        <h2 id="keyboard-shortcuts-title">{common.keyboardShortcuts()}</h2>
      </DisclosureSummary>
      {isOpen && <ShortcutSettings />}
    </details>
  );
}

function ShortcutSettings() {
  const bindings = useShortcutBindings();
  const [hasFailed, setFailed] = useState(false);
  useEffect(() => {
    loadShortcuts().catch(() => setFailed(true));
  }, []);
  if (hasFailed) return <Notice failed>{notLoaded()}</Notice>;
  return (
    <ShortcutList editable bindings={bindings} onSave={saveShortcuts} onRecording={setShortcutRecording} />
  );
}
