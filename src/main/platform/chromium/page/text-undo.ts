// The browser has one undo for all texts of a page: past the last change in one, it goes on in another, out of sight.
// And it doubles or loses letters where the program has written into the text. So each text has an undo of its own.
import { pressedKeys } from '#shared/pressed-keys';
import { isMac } from './accelerator.ts';

type Action = 'undo' | 'redo';
type Text = (HTMLInputElement | HTMLTextAreaElement) & { selectionStart: number; selectionEnd: number };

interface Change {
  at: number;
  before: string;
  after: string;
  /** What was selected before it, or where the caret stood. */
  selected: [start: number, end: number];
}

interface History {
  text: string;
  selected: Change['selected'];
  changes: Change[];
  /** How many of them stand in the text. The others can be redone. */
  done: number;
  /** The last one, if a syllable was taken away with it. It may still be written for good. */
  emptied?: Change | undefined;
}

const histories = new WeakMap<Text, History>();
/** The text in which a syllable is being composed. */
let composed: Text | undefined;
let isScrolling = false;

const isText = (target: EventTarget | null): target is Text =>
  (target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement) &&
  target.matches(':read-write') &&
  target.selectionStart !== null;

/** What the program has written into a text can't be taken back, nor what was typed before it. */
function historyOf(text: Text): History {
  const known = histories.get(text);
  if (known?.text === text.value) return known;
  const history: History = { text: text.value, selected: [0, 0], changes: [], done: 0 };
  histories.set(text, history);
  return history;
}

function noteSelection(text: Text): void {
  historyOf(text).selected = [text.selectionStart, text.selectionEnd];
}

/** What stands behind the caret hasn't changed. That tells which of two equal letters is the new one. */
function changeBetween(from: string, to: string, caret: number) {
  const shorter = Math.min(from.length, to.length);
  let rest = 0;
  while (rest < Math.min(shorter, to.length - caret) && from.at(-1 - rest) === to.at(-1 - rest)) rest++;
  let at = 0;
  while (at < shorter - rest && from[at] === to[at]) at++;
  return { at, before: from.slice(at, from.length - rest), after: to.slice(at, to.length - rest) };
}

function noteChange(text: Text, isEmptied = false): void {
  const { value, selectionEnd } = text;
  const history = histories.get(text);
  if (!history || history.text === value) return;
  const { changes, done, selected, emptied } = history;
  changes.length = done;
  const change = { ...changeBetween(history.text, value, selectionEnd), selected };
  // What a syllable was typed over comes back in one step.
  const isWritten = emptied && emptied === changes.at(-1) && emptied.at === change.at && !change.before;
  if (isWritten) emptied.after = change.after;
  else history.done = changes.push(change);
  history.emptied = isEmptied ? change : undefined;
  history.text = value;
}

/** The browser does so only where it has made the change itself, or with a new focus. */
function scrollToCaret(text: Text): void {
  const { selectionStart, selectionEnd } = text;
  text.setSelectionRange(selectionStart, selectionStart); // it would go to the middle of a long selection
  isScrolling = true;
  text.blur();
  text.focus();
  isScrolling = false;
  text.setSelectionRange(selectionStart, selectionEnd);
}

/** Returns false where there is no text. */
export function undoInText(text: EventTarget | null, action: Action): boolean {
  if (!isText(text)) return false;
  if (text === composed) noteChange(text);
  const history = historyOf(text);
  const isUndo = action === 'undo';
  const change = history.changes[isUndo ? history.done - 1 : history.done];
  if (!change) return true;
  const { at, before, after, selected } = change;
  const [shown, wanted] = isUndo ? [after, before] : [before, after];
  text.setRangeText(wanted, at, at + shown.length, 'end');
  if (isUndo) text.setSelectionRange(...selected);
  history.text = text.value;
  history.done += isUndo ? -1 : 1;
  // Before the page's own work: a new focus that comes late breaks the next syllable, which may be begun by then.
  scrollToCaret(text);
  const inputType = isUndo ? 'historyUndo' : 'historyRedo';
  text.dispatchEvent(new InputEvent('input', { inputType, bubbles: true }));
  return true;
}

export function keepUndoInText(): void {
  for (const type of ['blur', 'focusout', 'focus', 'focusin'])
    addEventListener(type, (event) => isScrolling && event.stopImmediatePropagation(), { capture: true });
  for (const type of ['focusin', 'beforeinput'])
    addEventListener(type, ({ target }) => isText(target) && target !== composed && noteSelection(target), {
      capture: true, // the page may keep the event to itself
    });
  addEventListener(
    'beforeinput',
    (event) => {
      if (!event.inputType.startsWith('history')) return;
      event.preventDefault();
      undoInText(document.activeElement, event.inputType === 'historyUndo' ? 'undo' : 'redo');
    },
    { capture: true },
  );
  addEventListener(
    'keydown',
    (event) => {
      const isRedo = !isMac && pressedKeys(event, isMac) === 'CommandOrControl+Y';
      if (isRedo && undoInText(event.target, 'redo')) event.preventDefault();
    },
    { capture: true },
  );
  // After the page, which may refuse the change.
  for (const type of ['input', 'compositionend'])
    addEventListener(type, (event) => {
      const { target } = event;
      if (!isText(target)) return;
      const isComposing = event instanceof InputEvent && event.isComposing;
      composed = isComposing && histories.get(target)?.text !== target.value ? target : undefined;
      // IBus takes a syllable away before it writes it for good.
      if (!composed) noteChange(target, event instanceof CompositionEvent && !event.data);
    });
}
