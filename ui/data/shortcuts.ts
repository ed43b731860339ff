import { useSyncExternalStore } from 'react';
import { type ShortcutAction, type ShortcutBindings, shortcutBinding } from '#shared/shortcuts';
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

const keysByCode: Record<string, string> = { Slash: '/', Comma: ',', Period: '.', Minus: '-', Equal: '=' };
const keysByValue: Record<string, string> = {
  ' ': 'Space',
  ArrowLeft: 'Left',
  ArrowRight: 'Right',
  ArrowUp: 'Up',
  ArrowDown: 'Down',
};

function keyOf({ code, key }: KeyboardEvent): string | undefined {
  // By the key's place first: a Korean layout reports ㅋ for Z, and Option types other letters.
  const named = /^(?:Key|Digit)(.)$/.exec(code)?.[1] ?? keysByCode[code] ?? keysByValue[key];
  if (named) return named;
  if (/^[a-z0-9]$/i.test(key)) return key.toUpperCase();
  return /^(?:Enter|Backspace|Delete|Home|End|PageUp|PageDown)$/.test(key) ? key : undefined;
}

/** Command on a Mac, Control elsewhere. */
const hasCommandKey = (event: { metaKey: boolean; ctrlKey: boolean }) =>
  event.metaKey || (!isMac && event.ctrlKey);

export function acceleratorFromKeyEvent(event: KeyboardEvent): string | null {
  const key = keyOf(event);
  if (event.isComposing || !key) return null;
  const modifiers = [
    hasCommandKey(event) && 'CommandOrControl',
    event.ctrlKey && (isMac || event.metaKey) && 'Control',
    event.altKey && 'Alt',
    event.shiftKey && 'Shift',
  ];
  return [...modifiers.filter(Boolean), key].join('+');
}

export const isShortcut = (event: KeyboardEvent, action: ShortcutAction) =>
  acceleratorFromKeyEvent(event) === shortcutBinding(action, bindings);

const arrows = { Left: '←', Right: '→', Up: '↑', Down: '↓' };
const keyNames: Record<string, string> = isMac
  ? { ...arrows, CommandOrControl: '⌘', Control: '⌃', Alt: '⌥', Shift: '⇧' }
  : { ...arrows, CommandOrControl: 'Ctrl', Control: 'Ctrl' };

/** As the student's keyboard writes it. Without a Command key, the menu takes Control for it. */
export const displayAccelerator = (accelerator: string) =>
  [...new Set(accelerator.split('+').map((key) => keyNames[key] ?? key))].join(isMac ? '' : '+');

export const commandKeyName = displayAccelerator('CommandOrControl');

export const useShortcutLabel = (action: ShortcutAction) =>
  displayAccelerator(shortcutBinding(action, useShortcutBindings()));
