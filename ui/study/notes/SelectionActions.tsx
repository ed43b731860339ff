import { type RefObject, useEffect, useState } from 'react';
import * as m from '#messages';
import { text } from '#messages/text';
import { quotedPassage } from '#shared/passages';
import { Button } from '../../kit/Button.tsx';
import { FloatingBar } from '../../kit/FloatingBar.tsx';
import { selectedText } from '../../markdown/index.ts';
import styles from './notes.module.css';

const SHORTEST_SELECTION = 8;
/** A question has room for little more. */
const LONGEST_PASSAGE = 3800;
/** It stands above the pointer where there is this much room, and else below it. */
const ROOM_FOR_BAR = 64;

const barName = text('Ask the tutor', '튜터에게 질문');
const actions = [
  {
    label: m.study_notes_explain_more,
    prompt: text(
      'Explain this part of the summary in more detail:',
      '요약의 이 부분을 더 자세히 설명해 주세요.',
    ),
  },
  {
    label: m.study_notes_key_idea,
    prompt: text('What’s the key idea of this part of the summary?', '요약의 이 부분에서 핵심이 뭔가요?'),
  },
];

interface Selected {
  passage: string;
  /** Where the passage begins on screen. */
  top: number;
  x: number;
  y: number;
  scrollTop: number;
}

const topOf = (selection: Selection | null) =>
  selection?.rangeCount ? selection.getRangeAt(0).getBoundingClientRect().top : 0;

/** Text above that changes its height scrolls the notes too, and leaves the passage where it was. */
function afterScroll(shown: Selected, scrollTop: number): Selected | undefined {
  if (Math.abs(topOf(getSelection()) - shown.top) > 1) return undefined;
  return { ...shown, y: shown.y + scrollTop - shown.scrollTop, scrollTop };
}

function readSelection(
  container: HTMLElement,
  notes: HTMLElement | null,
  pointer: MouseEvent,
): Selected | undefined {
  const selection = getSelection();
  if (!selection || selection.toString().trim().length < SHORTEST_SELECTION) return undefined;
  if (!notes?.contains(selection.getRangeAt(0).commonAncestorContainer)) return undefined;
  const { left, top } = container.getBoundingClientRect();
  const y = pointer.clientY - top;
  return {
    passage: selectedText(selection).slice(0, LONGEST_PASSAGE),
    top: topOf(selection),
    x: pointer.clientX - left,
    y: (y < ROOM_FOR_BAR ? y + ROOM_FOR_BAR : y) + container.scrollTop,
    scrollTop: container.scrollTop,
  };
}

interface SelectionActionsProps {
  container: RefObject<HTMLElement | null>;
  notes: RefObject<HTMLElement | null>;
  onAskTutor(prompt: string): void;
}

/** A bar that sends the selected passage to the tutor. It appears where the mouse button was released. */
export function SelectionActions({ container, notes, onAskTutor }: SelectionActionsProps) {
  const [selected, setSelected] = useState<Selected>();
  useEffect(() => {
    const listening = new AbortController();
    const options = { signal: listening.signal, capture: true };
    const hide = () => setSelected(undefined);
    function show(event: MouseEvent) {
      const view = container.current;
      if (!view?.checkVisibility({ visibilityProperty: true })) return;
      const pressed = event.target instanceof Element ? event.target.closest('button') : null;
      if (pressed?.closest('[data-mivex-selection-actions]')) return;
      // A press on a button elsewhere leaves the selection standing, but isn't about it.
      if (pressed && !notes.current?.contains(pressed)) hide();
      else setSelected(readSelection(view, notes.current, event));
    }
    addEventListener('mouseup', show, options);
    function follow({ target }: Event) {
      const notes = container.current;
      if (notes && target === notes) setSelected((shown) => shown && afterScroll(shown, notes.scrollTop));
    }
    addEventListener('scroll', follow, options);
    // A click into a selection clears it only after the mouse button is up.
    document.addEventListener('selectionchange', () => getSelection()?.isCollapsed && hide(), options);
    return () => listening.abort();
  }, [container, notes]);
  if (!selected) return null;

  function ask(prompt: string) {
    setSelected(undefined);
    getSelection()?.removeAllRanges();
    onAskTutor(prompt);
  }

  return (
    <div className={styles.selection} style={{ '--x': `${selected.x}px`, '--y': `${selected.y}px` }}>
      <FloatingBar
        aria-label={barName()}
        data-mivex-selection-actions
        onMouseDown={(event) => event.preventDefault()}
      >
        {actions.map(({ label, prompt }) => (
          <Button
            key={label()}
            variant="ghost"
            size="sm"
            onClick={() => ask(prompt() + quotedPassage(selected.passage))}
          >
            {label()}
          </Button>
        ))}
      </FloatingBar>
    </div>
  );
}
