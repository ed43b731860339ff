import { type KeyboardEvent, useEffect, useState } from 'react';
import { text } from '#messages/text';
import {
  SHORTCUTS,
  type ShortcutAction,
  type ShortcutBindings,
  shortcutBinding,
  shortcutProblem,
} from '#shared/shortcuts';
import { acceleratorFromKeyEvent, commandKeyName, displayAccelerator } from '../data/shortcuts.ts';
import { isComposing } from '../kit/keyboard.ts';

const notStarted = text('Could not start shortcut recording.', '단축키 변경을 시작하지 못했어요.');
const notStopped = text('Please try again.', '다시 시도해 주세요.');
const notSaved = text(
  'Could not save shortcuts. Please try again.',
  '단축키를 저장하지 못했어요. 다시 시도해 주세요.',
);
const taken = text('Already used by “{label}”.', '이미 “{label}”에서 사용 중이에요.');
const unavailable = text(
  'This combination is unavailable. Include {key} for app shortcuts.',
  '이 키 조합은 사용할 수 없어요. 앱 단축키에는 {key} 키를 포함해 주세요.',
);

export interface ShortcutEditing {
  bindings: ShortcutBindings;
  onSave?(bindings: ShortcutBindings): Promise<void>;
  /** While it is true the menu has no accelerators, so that every key reaches the page. */
  onRecording?(recording: boolean): Promise<void>;
}

/** Without a Command key, two different accelerators can be the same keys: ⌃⌘S and ⌘S are both Ctrl+S. */
function actionWithSameKeys(action: ShortcutAction, accelerator: string, bindings: ShortcutBindings) {
  const keys = displayAccelerator(accelerator);
  return SHORTCUTS.find(
    ({ id, scope }) =>
      id !== action && scope === 'app' && displayAccelerator(shortcutBinding(id, bindings)) === keys,
  )?.id;
}

export function useShortcutRecorder({ bindings, onSave, onRecording }: ShortcutEditing) {
  const [recording, setRecording] = useState<ShortcutAction>();
  const [saving, setSaving] = useState(false);
  const [message, setMessage] = useState('');

  // With the list gone there is nowhere to show a failure; the next load of the page mends the menu.
  useEffect(() => () => void onRecording?.(false).catch(() => {}), [onRecording]);

  async function stopRecording() {
    setRecording(undefined);
    await onRecording?.(false);
  }

  const stop = () => stopRecording().catch(() => setMessage(notStopped()));

  async function start(action: ShortcutAction, button: HTMLElement) {
    try {
      await onRecording?.(true);
    } catch {
      return setMessage(notStarted());
    }
    // Only the button's blur ends a recording, and that may be past already.
    if (document.activeElement !== button) return stop();
    setRecording(action);
    setMessage('');
  }

  async function save(chosen: ShortcutBindings) {
    setSaving(true);
    setMessage('');
    try {
      await stopRecording();
      await onSave?.(chosen);
    } catch {
      setMessage(notSaved());
    }
    setSaving(false);
  }

  function press(action: ShortcutAction, event: KeyboardEvent) {
    if (event.key === 'Tab') return stop();
    event.preventDefault();
    event.stopPropagation();
    if (isComposing(event) || event.repeat) return;
    if (event.key === 'Escape') return stop();
    const accelerator = acceleratorFromKeyEvent(event.nativeEvent);
    if (!accelerator) return;
    const problem =
      shortcutProblem(action, accelerator, bindings) ?? actionWithSameKeys(action, accelerator, bindings);
    if (!problem) return save({ ...bindings, [action]: accelerator });
    const rival = SHORTCUTS.find(({ id }) => id === problem);
    setMessage(rival ? taken({ label: rival.label() }) : unavailable({ key: commandKeyName }));
  }

  return { recording, saving, message, start, stop, press, save };
}

export type ShortcutRecorder = ReturnType<typeof useShortcutRecorder>;
