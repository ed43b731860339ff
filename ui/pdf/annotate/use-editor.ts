import { useSyncExternalStore } from 'react';
import type { AnnotationEditor, EditorState } from './editor.ts';

/** Renders again only when the picked value changes. */
export const useEditor = <Value>(editor: AnnotationEditor, pick: (state: EditorState) => Value): Value =>
  useSyncExternalStore(editor.subscribe, () => pick(editor.state));
