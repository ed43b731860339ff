import { useState } from 'react';
import { text } from '#messages/text';
import { finderOf } from '#shared/search';
import { SHORTCUTS, type Shortcut, shortcutBinding } from '#shared/shortcuts';
import { commandKeyName, displayAccelerator } from '../data/shortcuts.ts';
import { Button } from '../kit/Button.tsx';
import { SearchField } from '../kit/Field.tsx';
import { Notice } from '../kit/Notice.tsx';
import { useFocusReturn } from './focus-return.ts';
import { type ShortcutEditing, type ShortcutRecorder, useShortcutRecorder } from './shortcut-recorder.ts';
import styles from './shortcuts.module.css';

const texts = {
  search: text('Search shortcuts', '단축키 검색'),
  hint: text(
    'Select a shortcut, then press a new combination. App shortcuts require {key}. Escape cancels.',
    '단축키를 선택한 뒤 새 키 조합을 누르세요. 앱 단축키에는 {key} 키가 필요해요. Escape로 취소할 수 있어요.',
  ),
  none: text('No matching shortcuts.', '일치하는 단축키가 없어요.'),
  fixed: text(
    'Standard editing shortcuts, including copy, paste and undo, stay fixed. Chat: Enter sends, ⇧Enter adds a line. PDF: Enter edits selected text; Delete removes the annotation. Escape finishes editing or clears the active selection. Flashcards also flip with Enter.',
    '복사·붙여넣기와 실행 취소 등 기본 편집 단축키는 유지돼요. 채팅: Enter로 전송, ⇧Enter로 줄바꿈. PDF: Enter로 선택한 텍스트 편집, Delete로 주석 삭제. Escape는 현재 편집이나 선택을 해제해요. 플래시카드: Enter로도 뒤집을 수 있어요.',
  ),
  restore: text('Restore defaults', '기본값 복원'),
  pressKeys: text('Press keys…', '키를 누르세요…'),
};

const scopes = [
  { scope: 'app', heading: text('App', '앱'), words: 'app' },
  { scope: 'pdf', heading: text('In the PDF editor', 'PDF 편집기에서'), words: 'pdf' },
  {
    scope: 'cards',
    heading: text('In flashcard review', '플래시카드 복습에서'),
    words: 'flashcards 플래시카드',
  },
];

export function ShortcutList({ editable = false, ...editing }: ShortcutEditing & { editable?: boolean }) {
  const { bindings } = editing;
  const [query, setQuery] = useState('');
  const recorder = useShortcutRecorder(editing);
  const noteFocus = useFocusReturn(recorder.saving);

  const keysOf = ({ id }: Shortcut) => displayAccelerator(shortcutBinding(id, bindings));
  const isFound = finderOf(query);
  const groups = scopes.flatMap(({ scope, heading, words }) => {
    const rows = SHORTCUTS.filter((shortcut) => {
      const labels = [shortcut.label({}, { locale: 'en' }), shortcut.label({}, { locale: 'ko' })];
      return shortcut.scope === scope && isFound(...labels, words, keysOf(shortcut));
    });
    return rows.length > 0 ? { scope, heading, rows } : [];
  });

  return (
    <div className={styles.list} onFocusCapture={noteFocus}>
      <SearchField label={texts.search()} className={styles.search} value={query} onValueChange={setQuery} />
      {editable && <p className={styles.note}>{texts.hint({ key: commandKeyName })}</p>}
      {recorder.message && (
        <Notice failed className={styles.message}>
          {recorder.message}
        </Notice>
      )}
      {groups.map(({ scope, heading, rows }) => (
        <div key={scope}>
          <h3>{heading()}</h3>
          <ul>
            {rows.map((shortcut) => (
              <li key={shortcut.id}>
                {shortcut.label()}
                {editable && shortcut.id !== 'undo' && shortcut.id !== 'redo' ? (
                  <RecordButton shortcut={shortcut} keys={keysOf(shortcut)} recorder={recorder} />
                ) : (
                  <kbd>{keysOf(shortcut)}</kbd>
                )}
              </li>
            ))}
          </ul>
        </div>
      ))}
      {groups.length === 0 && (
        <p role="status" className={styles.none}>
          {texts.none()}
        </p>
      )}
      <p className={styles.note}>{texts.fixed()}</p>
      {editable && (
        <Button
          variant="outline"
          className={styles.restore}
          disabled={recorder.saving || Object.keys(bindings).length === 0}
          onClick={() => recorder.save({})}
        >
          {texts.restore()}
        </Button>
      )}
    </div>
  );
}

interface RecordButtonProps {
  shortcut: Shortcut;
  keys: string;
  recorder: ShortcutRecorder;
}

function RecordButton({ shortcut: { id, label }, keys, recorder }: RecordButtonProps) {
  const isRecording = recorder.recording === id;
  return (
    <Button
      variant="secondary"
      size="xs"
      className={styles.record}
      aria-label={`${label()}: ${keys}`}
      aria-pressed={isRecording}
      disabled={recorder.saving}
      onClick={(event) => recorder.start(id, event.currentTarget)}
      onBlur={() => isRecording && recorder.stop()}
      onKeyDown={(event) => isRecording && recorder.press(id, event)}
    >
      {isRecording ? texts.pressKeys() : <kbd>{keys}</kbd>}
    </Button>
  );
}
