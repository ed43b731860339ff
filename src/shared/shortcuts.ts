import * as common from '#messages/common';
import { type Label, text } from '#messages/text';

const shortcut = <const Id extends string>(
  id: Id,
  label: Label,
  accelerator: string,
  scope: 'app' | 'pdf' | 'cards' = 'app',
) => ({ id, label, accelerator, scope });

/** The order decides which conflict is reported first, and the order of the study items in the menu. */
export const SHORTCUTS = [
  shortcut('settings', common.settings, 'CommandOrControl+,'),
  shortcut('import', common.importFiles, 'CommandOrControl+O'),
  shortcut('library', common.library, 'CommandOrControl+1'),
  shortcut('timetable', common.timetable, 'CommandOrControl+2'),
  shortcut('exams', common.myExams, 'CommandOrControl+3'),
  shortcut('home', common.home, 'CommandOrControl+4'),
  shortcut('calendar', common.calendar, 'CommandOrControl+5'),
  shortcut('sidebar', common.toggleSidebar, 'CommandOrControl+Control+S'),
  shortcut('commands', common.searchEverything, 'CommandOrControl+K'),
  shortcut(
    'find',
    text('Find in lecture / search library', '강의에서 찾기 / 라이브러리 검색'),
    'CommandOrControl+F',
  ),
  shortcut('find-next', text('Next search result', '다음 검색 결과'), 'CommandOrControl+G'),
  shortcut('find-previous', text('Previous search result', '이전 검색 결과'), 'CommandOrControl+Shift+G'),
  shortcut(
    'assistant',
    text('Open or focus AI Assistant', 'AI 어시스턴트 열기 또는 포커스'),
    'CommandOrControl+J',
  ),
  shortcut('shortcuts', common.keyboardShortcuts, 'CommandOrControl+/'),
  shortcut('study-summary', common.summary, 'CommandOrControl+Alt+1'),
  shortcut('study-flashcards', common.flashcards, 'CommandOrControl+Alt+3'),
  shortcut('study-questions', common.questions, 'CommandOrControl+Alt+4'),
  shortcut('study-tutor', text('File Tutor', '파일 튜터'), 'CommandOrControl+Alt+5'),
  shortcut('undo', common.undo, 'CommandOrControl+Z'),
  shortcut('redo', common.redo, 'CommandOrControl+Shift+Z'),
  shortcut('pdf-select', text('Select tool', '선택 도구'), 'V', 'pdf'),
  shortcut('pdf-text', text('Text tool', '텍스트 도구'), 'T', 'pdf'),
  shortcut('card-flip', text('Flip card', '카드 뒤집기'), 'Space', 'cards'),
  shortcut('card-previous', common.previousCard, 'Left', 'cards'),
  shortcut('card-next', common.nextCard, 'Right', 'cards'),
  shortcut('card-unknown', text('Don’t know', '모르겠어요'), '1', 'cards'),
  shortcut('card-known', text('Know', '알겠어요'), '2', 'cards'),
];

export type Shortcut = (typeof SHORTCUTS)[number];
export type ShortcutAction = Shortcut['id'];
/** The student's own accelerators; an action without one has its default. */
export type ShortcutBindings = Partial<Record<ShortcutAction, string>>;

/** Stored bindings may name this action, which nothing offers: it is kept, and never read. */
const retiredAction = 'study-cheatsheet';

const acceleratorFormat =
  /^(?:CommandOrControl\+)?(?:Control\+)?(?:Alt\+)?(?:Shift\+)?(?:[A-Z0-9/,.=-]|Space|Left|Right|Up|Down|Enter|Backspace|Delete|Home|End|PageUp|PageDown)$/;

export const isAccelerator = (keys: string) => acceleratorFormat.test(keys);

const reserved = [
  ...['Z', 'Shift+Z', 'Y', 'A', 'Space'].map((keys) => `Control+${keys}`),
  ...'Y Q W M H Alt+H C X V A 0 = Shift+= - Control+F Space Tab'
    .split(' ')
    .map((keys) => `CommandOrControl+${keys}`),
];
const editingKeys = ['Enter', 'Backspace', 'Delete', 'Home', 'End', 'PageUp', 'PageDown'];

const shortcutOf = (action: string) => SHORTCUTS.find(({ id }) => id === action);

export function shortcutBinding(action: ShortcutAction, bindings: ShortcutBindings): string {
  const found = shortcutOf(action);
  if (!found) throw new Error('Unknown shortcut');
  return bindings[action] ?? found.accelerator;
}

/** Why `action` cannot have `binding`; an action's id names the one that has it already. */
export function shortcutProblem(
  action: string,
  binding: string,
  bindings: ShortcutBindings,
): 'invalid' | 'reserved' | ShortcutAction | null {
  const own = shortcutOf(action);
  if (!own || !isAccelerator(binding) || /^(?:Alt|Shift)\+/.test(binding)) return 'invalid';
  if (own.scope === 'app' && !binding.startsWith('CommandOrControl+')) return 'invalid';
  if ((action === 'undo' || action === 'redo') && binding !== own.accelerator) return 'reserved';
  if (reserved.includes(binding) || editingKeys.includes(binding)) return 'reserved';
  const overlaps = ({ scope }: Shortcut) => scope === 'app' || own.scope === 'app' || scope === own.scope;
  const rival = SHORTCUTS.find(
    (other) => other !== own && overlaps(other) && shortcutBinding(other.id, bindings) === binding,
  );
  return rival?.id ?? null;
}

export function validateShortcutBindings(value: unknown): ShortcutBindings {
  if (typeof value !== 'object' || value === null || Array.isArray(value))
    throw new Error('Invalid shortcuts');
  const entries = Object.entries(value);
  const isKnown = (action: string) => action === retiredAction || shortcutOf(action);
  if (!entries.every(([action, binding]) => isKnown(action) && typeof binding === 'string')) {
    throw new Error('Invalid shortcut');
  }
  const bindings: ShortcutBindings = Object.fromEntries(entries);
  if (
    entries.some(
      ([action, binding]) => action !== retiredAction && shortcutProblem(action, binding, bindings),
    )
  ) {
    throw new Error('Invalid or conflicting shortcut');
  }
  return bindings;
}
