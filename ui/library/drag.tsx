import { FileText, Folder } from 'lucide-react';
import { type DragEvent, useRef, useState } from 'react';
import { createPortal, flushSync } from 'react-dom';
import styles from './tiles.module.css';

export const DOCUMENT_DRAG_TYPE = 'application/x-mivex-document';
export const FOLDER_DRAG_TYPE = 'application/x-mivex-folder';

type DragType = typeof DOCUMENT_DRAG_TYPE | typeof FOLDER_DRAG_TYPE;

/** The tile spreads `source` and renders `label`, which follows the pointer in place of the whole tile. */
export function useDragSource(type: DragType, id: string, name: string) {
  const [isDragged, setDragged] = useState(false);
  const picture = useRef<HTMLDivElement>(null);

  function onDragStart({ dataTransfer }: DragEvent) {
    dataTransfer.setData(type, id);
    if (type === DOCUMENT_DRAG_TYPE) dataTransfer.setData('text/plain', id);
    dataTransfer.effectAllowed = 'move';
    flushSync(() => setDragged(true));
    if (picture.current) dataTransfer.setDragImage(picture.current, -12, -12);
  }

  const label =
    isDragged &&
    createPortal(
      <div ref={picture} aria-hidden className={styles.dragLabel}>
        {type === DOCUMENT_DRAG_TYPE ? <FileText /> : <Folder />}
        <span>{name}</span>
      </div>,
      document.body,
    );
  const source = {
    draggable: true,
    'data-dragged': isDragged || undefined,
    onDragStart,
    onDragEnd: () => setDragged(false),
  };
  return { isDragged, source, label };
}

/** Crossing from one child of an element to another is no leaving. */
const hasLeft = ({ currentTarget, relatedTarget }: DragEvent) =>
  !(relatedTarget instanceof Node && currentTarget.contains(relatedTarget));

export interface Drops {
  onDropDocument: (id: string) => void;
  onDropFolder?: (id: string) => void;
}

/** The attributes of an element that takes the drags that it has a handler for. */
export function useDropTarget({ onDropDocument, onDropFolder }: Drops) {
  const [isOver, setOver] = useState(false);

  /** Answers what a drop would do, and keeps a drag that it takes from the page below. */
  function claim(event: DragEvent) {
    const { dataTransfer } = event;
    const type = dataTransfer.types.includes(FOLDER_DRAG_TYPE) ? FOLDER_DRAG_TYPE : DOCUMENT_DRAG_TYPE;
    const receive = type === FOLDER_DRAG_TYPE ? onDropFolder : onDropDocument;
    if (!receive || !dataTransfer.types.includes(type)) return undefined;
    event.preventDefault();
    event.stopPropagation();
    dataTransfer.dropEffect = 'move';
    return () => receive(dataTransfer.getData(type));
  }

  const hover = (event: DragEvent) => setOver(!!claim(event));
  return {
    'data-dropping': isOver || undefined,
    onDragEnter: hover,
    onDragOver: hover,
    onDragLeave: (event: DragEvent) => hasLeft(event) && setOver(false),
    onDrop(event: DragEvent) {
      setOver(false);
      claim(event)?.();
    },
  };
}

/** The attributes of the page, which takes files from outside the window. */
export function useFileDrop(onFiles: (files: FileList) => void) {
  const [isOver, setOver] = useState(false);
  return {
    'data-files-over': isOver || undefined,
    onDragOver(event: DragEvent) {
      event.preventDefault();
      setOver(event.dataTransfer.types.includes('Files'));
    },
    onDragLeave: (event: DragEvent) => hasLeft(event) && setOver(false),
    onDrop(event: DragEvent) {
      event.preventDefault();
      setOver(false);
      onFiles(event.dataTransfer.files);
    },
  };
}
