import {
  type ComponentProps,
  type PointerEvent,
  type RefObject,
  useCallback,
  useEffect,
  useRef,
  useState,
} from 'react';
import type { TextBox } from '#core/schemas/annotations';
import type { PdfFindMatch } from '../find/index.ts';
import type { ScreenshotCapture } from '../images/index.ts';
import { changedPlace } from '../marks/index.ts';
import type { SelectionAction } from '../selection/index.ts';
import { PdfPageScroller } from '../viewer/index.ts';
import type { AnnotatedDocument } from './annotated-document.ts';
import styles from './annotator.module.css';
import { PageLayers } from './PageLayers.tsx';
import { PdfToolDock } from './PdfToolDock.tsx';
import { ignoreRestingHand } from './resting-hand.ts';
import { useEditor } from './use-editor.ts';
import { useEditorKeys } from './use-editor-keys.ts';

interface AnnotatedPagesProps {
  open: AnnotatedDocument;
  /** The whole annotator, with its header. */
  root: RefObject<HTMLElement | null>;
  takesKeys: boolean;
  dockBlurred: boolean;
  findMatch: PdfFindMatch | null;
  onCapture: ((capture: ScreenshotCapture) => void) | undefined;
  list: Omit<ComponentProps<typeof PdfPageScroller>, 'doc' | 'pageKeys' | 'touchDraws' | 'renderLayers'>;
}

/** The dock's button belongs to the page that reported an action last. Only that page can remove it. */
function useSelectionAction() {
  const [offered, setOffered] = useState<{ page: number; action: SelectionAction }>();
  const report = useCallback((page: number, action: SelectionAction | null) => {
    setOffered((current) => (action ? { page, action } : current?.page === page ? undefined : current));
  }, []);
  return [offered?.action, report] as const;
}

/** The pages with their marks, and the dock that floats over them. */
export function AnnotatedPages(props: AnnotatedPagesProps) {
  const { open, root, takesKeys, dockBlurred, findMatch, onCapture, list } = props;
  const { doc, pageKeys, editor } = open;
  const tool = useEditor(editor, (state) => state.tool);
  const [isScrolling, setScrolling] = useState(false);
  const [colorSlot, setColorSlot] = useState<number | null>(null);
  const [selectionAction, onSelectionAction] = useSelectionAction();

  const pages = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const listening = new AbortController();
    if (pages.current) ignoreRestingHand(pages.current, listening.signal);
    return () => listening.abort();
  }, []);

  /** Leads to what it changes: otherwise writing would come and go out of view. */
  function travel(action: 'undo' | 'redo') {
    const before = editor.content;
    editor[action]();
    const place = changedPlace(before, editor.content, (page) => doc.viewport(page));
    if (place) list.jumpRef.current?.(place.page, { reveal: place.part });
  }

  useEditorKeys(editor, {
    root,
    pages: list.areaRef,
    isEnabled: takesKeys,
    travel,
    onEscape: () => (colorSlot === null ? editor.deselect() : setColorSlot(null)),
  });

  /** A touch closes the note that is open, and may then turn out to be the hand, or to scroll. */
  const openNote = useRef<{ page: number; box: TextBox }>(null);

  function pressPages({ target, pointerType }: PointerEvent) {
    setColorSlot(null);
    openNote.current = pointerType === 'touch' ? editor.openNote : null;
    const isOnTextBox = target instanceof Element && target.matches('[data-pdf-text-box]');
    if (!isOnTextBox) editor.finishTextEdit();
  }

  function cancelPress({ pointerType }: PointerEvent) {
    const note = openNote.current;
    if (note && pointerType === 'touch') editor.reopenText(note.page, note.box);
  }

  return (
    <div className={styles.viewer} onPointerDownCapture={() => editor.beginStep()}>
      <div
        ref={pages}
        className={styles.pages}
        onPointerDownCapture={pressPages}
        onPointerCancel={cancelPress}
      >
        <PdfPageScroller
          {...list}
          doc={doc}
          pageKeys={pageKeys}
          touchDraws={tool === 'pen' || tool === 'eraser'}
          onScrollStateChange={(scrolling) => {
            setScrolling(scrolling);
            if (scrolling) setColorSlot(null);
          }}
          renderLayers={(drawn) => (
            <PageLayers {...drawn} {...{ open, findMatch, onSelectionAction, onCapture }} />
          )}
        />
      </div>
      <PdfToolDock
        editor={editor}
        travel={travel}
        isHidden={isScrolling || dockBlurred}
        persistPalette={list.documentId !== undefined}
        colorSlot={colorSlot}
        onColorSlotChange={setColorSlot}
        selectionAction={tool === 'select' ? selectionAction : undefined}
      />
    </div>
  );
}
