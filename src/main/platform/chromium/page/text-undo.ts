// The browser has one undo for all texts of a page. Past the last change in one text, it goes on in another, out of
// sight. So each text remembers its own changes too, for when the browser's next step lies elsewhere.
import { pressedKeys } from '#shared/pressed-keys';
import { isMac } from './accelerator.ts';

type Action = 'undo' | 'redo';

/** Puts `text` in the place of `length` characters. */
interface Step {
  at: number;
  length: number;
  text: string;
}

interface History {
  text: string;
  undo: Step[];
  redo: Step[];
  /** Set once this module has changed the text: the browser's own steps no longer fit it. */
  isOurs: boolean;
}

const histories = new WeakMap<EventTarget, History>();
/** Of the text that the browser would take back first. */
let lastChanged: History | undefined;

const actions: Record<string, Action> = { historyUndo: 'undo', historyRedo: 'redo' };

const isText = (target: EventTarget | null): target is HTMLInputElement | HTMLTextAreaElement =>
  (target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement) &&
  target.matches(':read-write') &&
  target.selectionStart !== null;

function stepBetween(from: string, to: string): Step {
  const shorter = Math.min(from.length, to.length);
  let at = 0;
  while (at < shorter && from[at] === to[at]) at++;
  let rest = 0;
  while (rest < shorter - at && from[from.length - 1 - rest] === to[to.length - 1 - rest]) rest++;
  return { at, length: from.length - rest - at, text: to.slice(at, to.length - rest) };
}

/** Moves one step from `undo` to `redo` or back, and returns it. */
function take(history: History, action: Action): Step | undefined {
  const { text } = history;
  const step = history[action].pop();
  if (!step) return undefined;
  history.text = text.slice(0, step.at) + step.text + text.slice(step.at + step.length);
  history[action === 'undo' ? 'redo' : 'undo'].push(stepBetween(history.text, text));
  return step;
}

/** What the program has written into a text can't be taken back, nor what was typed before it. */
function noteText(target: EventTarget | null): void {
  if (!isText(target) || histories.get(target)?.text === target.value) return;
  const isOurs = histories.get(target)?.isOurs ?? false;
  histories.set(target, { text: target.value, undo: [], redo: [], isOurs });
}

/** `action` tells that the browser has taken something back. */
function noteChange(target: EventTarget | null, action?: Action): void {
  const history = isText(target) && histories.get(target);
  if (!history) return;
  // That is a letter, or all that was typed in one go.
  while (action && history.text !== target.value && take(history, action));
  if (history.text === target.value) return;
  if (action) history.undo = [];
  else history.undo.push(stepBetween(target.value, history.text));
  history.redo = [];
  history.text = target.value;
  lastChanged = history;
}

/** The browser does so after its own steps. Here only a new focus makes it, of which the page needn't hear. */
function scrollToCaret(text: HTMLElement): void {
  const hearing = new AbortController();
  for (const type of ['blur', 'focusout', 'focus', 'focusin'])
    addEventListener(type, (event) => event.stopImmediatePropagation(), {
      capture: true,
      signal: hearing.signal,
    });
  text.blur();
  text.focus();
  hearing.abort();
}

/** Returns false where the browser's own step is the right one. */
export function undoInText(target: EventTarget | null, action: Action): boolean {
  const history = isText(target) && histories.get(target);
  if (!history) return false;
  // In the middle of a syllable, or after the program has written something.
  if (history.text !== target.value) return history.isOurs;
  if (history === lastChanged && !history.isOurs) return false;
  const step = take(history, action);
  if (!step) return true;
  history.isOurs = true;
  const inputType = action === 'undo' ? 'historyUndo' : 'historyRedo';
  target.setRangeText(step.text, step.at, step.at + step.length, 'end');
  target.dispatchEvent(new InputEvent('input', { inputType, bubbles: true }));
  scrollToCaret(target);
  return true;
}

export function keepUndoInText(): void {
  const listen = <Type extends keyof WindowEventMap>(
    type: Type,
    hear: (event: WindowEventMap[Type]) => void,
  ) => addEventListener(type, hear, { capture: true }); // the page may keep the events to itself
  listen('focusin', ({ target }) => noteText(target));
  listen('compositionstart', ({ target }) => noteText(target));
  listen('compositionend', ({ target }) => noteChange(target));
  listen('input', (event) => {
    const { inputType = '', isComposing = false } = event instanceof InputEvent ? event : {};
    if (!isComposing) noteChange(event.target, actions[inputType]);
  });
  listen('beforeinput', (event) => {
    const { target, inputType, isComposing } = event;
    const action = actions[inputType];
    if (!action) {
      if (!isComposing) noteText(target);
      return;
    }
    // The browser asks at the text that its next step would change.
    const isElsewhere = target !== document.activeElement;
    if (isElsewhere) lastChanged = undefined;
    if (undoInText(document.activeElement, action) || isElsewhere) event.preventDefault();
  });
  listen('keydown', (event) => {
    const isRedo = !isMac && pressedKeys(event, isMac) === 'CommandOrControl+Y';
    if (isRedo && undoInText(event.target, 'redo')) event.preventDefault();
  });
}
