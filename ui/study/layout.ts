import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { useWindowEvent } from '../data/events.ts';
import { holdsText } from '../kit/keyboard.ts';
import { readReadingState, writeReadingState } from '../pdf/viewer/index.ts';
import { EVEN_SPLIT, type Pane, ROOM_FOR_BOTH, splitPaneMath } from './split.ts';

/** Measured before the first paint. */
export function useNarrowLayout(element: RefObject<HTMLElement | null>, below = ROOM_FOR_BOTH): boolean {
  const [isNarrow, setNarrow] = useState(() => matchMedia('(max-aspect-ratio: 1/1)').matches);
  useLayoutEffect(() => {
    const measured = element.current;
    if (!measured) return;
    const measure = () => setNarrow(measured.offsetWidth < below);
    const sizes = new ResizeObserver(measure);
    measure();
    sizes.observe(measured);
    return () => sizes.disconnect();
  }, [element, below]);
  return isNarrow;
}

function readSplit(documentId: string): number {
  const stored = readReadingState(documentId, 'split');
  return typeof stored === 'number' && stored >= 0 && stored <= 100 ? stored : EVEN_SPLIT;
}

const readPane = (documentId: string): Pane =>
  readReadingState(documentId, 'mobile-pane') === 'study' ? 'study' : 'document';

/**
 * Asked about the field that was typed in last. The focus alone says little: a click on the tutor's tab gives it to the
 * question, which also keeps it after it was sent. The student may be reading the lecture by then.
 */
const isBeingTypedIn = (field: EventTarget) =>
  field === document.activeElement && holdsText(field) && 'value' in field && field.value !== '';

/** A drag of the divider. If it ends now, the pane `collapsing` is closed. */
export interface Drag {
  collapsing: Pane | null;
}

/** Which of the two panes the student sees, remembered for each document. */
export function useWorkspaceLayout(documentId: string, workspace: RefObject<HTMLElement | null>) {
  const narrow = useNarrowLayout(workspace);
  const [split, setSplit] = useState(() => readSplit(documentId));
  const [chosen, setChosen] = useState(() => readPane(documentId));
  const [typedIn, setTypedIn] = useState<Pane | null>(null);
  const pane = typedIn ?? chosen;
  const [drag, setDrag] = useState<Drag | null>(null);
  const collapsed = splitPaneMath.collapsedPane(split);

  const lastTyped = useRef<{ field: EventTarget; pane: Pane }>(null);
  const [wasNarrow, setWasNarrow] = useState(narrow);
  if (narrow !== wasNarrow) {
    setWasNarrow(narrow);
    // Asked before the other pane is hidden, which takes the focus from it.
    const last = lastTyped.current;
    setTypedIn(narrow && last && isBeingTypedIn(last.field) ? last.pane : null);
  }

  useEffect(() => {
    writeReadingState(documentId, 'split', split);
    writeReadingState(documentId, 'mobile-pane', pane);
  }, [documentId, split, pane]);

  function noteTyping(field: EventTarget, pane: Pane) {
    lastTyped.current = { field, pane };
  }

  function setPane(wanted: Pane) {
    setChosen(wanted);
    setTypedIn(null);
  }

  function reveal(wanted: Pane) {
    setPane(wanted);
    setSplit((current) => (splitPaneMath.collapsedPane(current) === wanted ? EVEN_SPLIT : current));
  }

  // Rendered at once: a command sets the focus in the next frame, which fails while the pane is still inert.
  const revealNow = (wanted: Pane) => () => flushSync(() => reveal(wanted));
  useWindowEvent('desktop:reveal-pdf', revealNow('document'));
  useWindowEvent('desktop:study-tab', revealNow('study'));
  useWindowEvent('desktop:show-assistant', revealNow('study'));
  useWindowEvent('tutorial:show-study-pane', revealNow('study'));

  // A closed pane shows as soon as it is pulled open.
  const closed = drag ? drag.collapsing : collapsed;
  const isVisible = (side: Pane) => (narrow ? pane === side : closed !== side);
  return { narrow, split, setSplit, pane, setPane, noteTyping, drag, setDrag, collapsed, reveal, isVisible };
}

export type WorkspaceLayout = ReturnType<typeof useWorkspaceLayout>;
