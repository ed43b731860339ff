import { useSyncExternalStore } from 'react';
import { pressedKeys, shownKeys } from '#shared/pressed-keys';
import {
  isAccelerator,
  type ShortcutAction,
  type ShortcutBindings,
  shortcutBinding,
} from '#shared/shortcuts';
import { mivex } from './bridge.ts';
import { announce, listen } from './events.ts';

let bindings: ShortcutBindings = {};

export const currentBindings = () => bindings;

function applyBindings(stored: ShortcutBindings): void {
  bindings = stored;
  announce('desktop:shortcuts-changed', stored);
}

export const loadShortcuts = async () => applyBindings(await mivex().getShortcuts());
export const saveShortcuts = async (chosen: ShortcutBindings) =>
  applyBindings(await mivex().setShortcuts(chosen));

/** While a shortcut is recorded, the menu ignores all shortcuts. */
export const setShortcutRecording = (recording: boolean) => mivex().setShortcutRecording(recording);

/** Listens to the menu's commands. Returns a function that removes the listener. */
export const onAppCommand = (listener: (action: ShortcutAction) => void) => mivex().onCommand(listener);

const subscribe = (listener: () => void) => listen('desktop:shortcuts-changed', listener);
export const useShortcutBindings = () => useSyncExternalStore(subscribe, currentBindings);

const isMac = navigator.platform.startsWith('Mac');

/** Null for a press that no shortcut can have, such as that of Shift alone. */
export function acceleratorFromKeyEvent(event: KeyboardEvent): string | null {
  const keys = pressedKeys(event, isMac);
  return event.isComposing || !isAccelerator(keys) ? null : keys;
}

export const isShortcut = (event: KeyboardEvent, action: ShortcutAction) =>
  acceleratorFromKeyEvent(event) === shortcutBinding(action, bindings);

export const displayAccelerator = (accelerator: string) => shownKeys(accelerator, isMac);

export const commandKeyName = displayAccelerator('CommandOrControl');

export const useShortcutLabel = (action: ShortcutAction) =>
  displayAccelerator(shortcutBinding(action, useShortcutBindings()));
