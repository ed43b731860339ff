import type { DocumentAnnotations, PageAnnotations, TextBox } from '#core/schemas/annotations';
import {
  clamp,
  isBlank,
  joinMarks,
  type MarkStyle,
  marksOn,
  type PageChange,
  type Point,
  SELECTABLE_KINDS,
  type Size,
  sameMarks,
  textBoxWidth,
  texts,
} from '../marks/index.ts';
import { AnnotationHistory } from './history.ts';
import { DEFAULT_INK } from './ink-palette.ts';
import type { PageMover } from './other-version.ts';

export type ToolName = 'select' | 'text' | 'pen' | 'eraser';

export interface AnnotationSelection {
  page: number;
  kind: keyof typeof SELECTABLE_KINDS;
  id: string;
}

export interface EditorState {
  annotations: DocumentAnnotations;
  /** Their stored marks are still to come. Until then, `annotations` holds only what was written on them since. */
  unloadedPages: number[];
  tool: ToolName;
  color: string;
  strokeSize: number;
  textSize: number;
  selection: AnnotationSelection | null;
  /** The selection is a text box, open for typing. */
  isEditing: boolean;
  canUndo: boolean;
  canRedo: boolean;
}

/** The field of the text box that is open for typing. */
type TextField = Pick<HTMLTextAreaElement, 'value' | 'focus' | 'blur'>;

const SIZE_OF = { stroke: 'strokeSize', text: 'textSize' } as const;

const removeBlankBoxes = texts.removeWhere(isBlank);

function withoutBlankBoxes(annotations: DocumentAnnotations): DocumentAnnotations {
  const untidy = [...annotations].filter(([, marks]) => marks.texts.some(isBlank));
  if (untidy.length === 0) return annotations;
  return new Map([
    ...annotations,
    ...untidy.map(([page, marks]) => [page, removeBlankBoxes(marks)] as const),
  ]);
}

/** The marks of an open document, and what the student is doing with them. */
export class AnnotationEditor {
  #state: EditorState;
  #history = new AnnotationHistory();
  #listeners = new Set<() => void>();
  #field: TextField | undefined;
  #centreOfField: (() => number) | undefined;
  #endGesture: (() => void) | undefined;
  #lifted = Promise.resolve();

  constructor(annotations: DocumentAnnotations, unloadedPages: number[] = []) {
    this.#state = {
      annotations,
      unloadedPages,
      tool: 'select',
      color: DEFAULT_INK,
      strokeSize: 4,
      textSize: 24,
      selection: null,
      isEditing: false,
      canUndo: false,
      canRedo: false,
    };
  }

  get state(): EditorState {
    return this.#state;
  }

  /** What is saved and remembered for undo: a text box counts only once something is written in it. */
  get content(): DocumentAnnotations {
    return withoutBlankBoxes(this.#state.annotations);
  }

  subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  #set(changes: Partial<EditorState>): void {
    const { canUndo, canRedo } = this.#history;
    this.#state = { ...this.#state, ...changes, canUndo, canRedo };
    for (const listener of this.#listeners) listener();
  }

  /**
   * Puts the marks of a page that has loaded under what was written on it meanwhile. This is no change, so there is
   * nothing to undo.
   */
  addStoredPage(page: number, marks: PageAnnotations): void {
    const { annotations, unloadedPages } = this.#state;
    this.#history.addStoredPage(page, marks);
    this.#set({
      annotations: new Map(annotations).set(page, joinMarks(marks, marksOn(annotations, page))),
      unloadedPages: unloadedPages.filter((other) => other !== page),
    });
  }

  /** Another program's version has taken the document's place. */
  moveTo(mover: PageMover, unloadedPages: number[]): void {
    const annotations = mover.marks(this.#state.annotations);
    this.#history.moveTo(mover.marks, withoutBlankBoxes(annotations));
    const { selection, isEditing } = this.#state;
    const page = selection && mover.page(selection.page);
    const remains = page && SELECTABLE_KINDS[selection.kind].style(marksOn(annotations, page), selection.id);
    this.#set({
      annotations,
      unloadedPages,
      selection: remains ? { ...selection, page } : null,
      isEditing: isEditing && !!remains,
    });
  }

  /** Begins an undo step: the changes from here to the next call are undone together. */
  beginStep(): void {
    if (this.hasGesture) return;
    this.storeText();
    this.#history.beginStep(this.content);
  }

  #changed(page: number, change: PageChange): DocumentAnnotations | undefined {
    const { annotations } = this.#state;
    const before = marksOn(annotations, page);
    const after = change(before);
    return sameMarks(before, after) ? undefined : new Map(annotations).set(page, after);
  }

  changePage(page: number, change: PageChange): void {
    const annotations = this.#changed(page, change);
    if (!annotations) return;
    this.#history.record(withoutBlankBoxes(annotations));
    this.#set({ annotations });
  }

  /** Changes a page as part of the current undo step. */
  amendPage(page: number, change: PageChange): void {
    const annotations = this.#changed(page, change);
    if (annotations) this.#set({ annotations });
  }

  undo(): void {
    this.settle();
    if (this.#history.canUndo) this.#set({ annotations: this.#history.undo(this.content), selection: null });
  }

  redo(): void {
    this.settle();
    if (this.#history.canRedo) this.#set({ annotations: this.#history.redo(this.content), selection: null });
  }

  /** Puts what is still under the student's hand on the page: half a stroke, half a syllable. */
  settle(): void {
    this.endGesture();
    this.finishTextEdit();
  }

  get hasGesture(): boolean {
    return this.#endGesture !== undefined;
  }

  beginGesture(end: () => void): void {
    this.#lifted = new Promise((resolve) => {
      this.#endGesture = () => {
        resolve();
        end();
      };
    });
  }

  /** Settles once no gesture is under way. */
  penLifted = (): Promise<void> => this.#lifted;

  endGesture(): void {
    const end = this.#endGesture;
    this.#endGesture = undefined;
    end?.();
  }

  /** Ends the gesture, and leaves nothing of what it did. */
  dropGesture(): void {
    this.endGesture();
    this.#set({ annotations: this.#history.takeBackStep(this.content) });
  }

  chooseTool(tool: ToolName): void {
    this.endGesture();
    this.commitTextEdit();
    this.#set({ tool, selection: tool === 'select' ? this.#state.selection : null });
  }

  /** The controls take the mark's colour and size. */
  select(selection: AnnotationSelection): void {
    this.commitTextEdit();
    const { page, kind, id } = selection;
    const style = SELECTABLE_KINDS[kind].style(marksOn(this.#state.annotations, page), id);
    if (style) this.#set({ selection, color: style.color, [SIZE_OF[kind]]: style.size });
  }

  deselect(): void {
    this.commitTextEdit();
    if (this.#state.selection) this.#set({ selection: null });
  }

  deleteSelection(): void {
    const { selection } = this.#state;
    if (!selection) return;
    this.settle();
    this.beginStep();
    this.changePage(selection.page, SELECTABLE_KINDS[selection.kind].remove(selection.id));
    this.deselect();
  }

  setColor(color: string): void {
    this.#set({ color });
    this.#restyleSelection({ color });
  }

  setSize(kind: AnnotationSelection['kind'], size: number): void {
    this.#set({ [SIZE_OF[kind]]: size });
    if (this.#state.selection?.kind === kind) this.#restyleSelection({ size });
  }

  #restyleSelection(style: Partial<MarkStyle>): void {
    const { selection } = this.#state;
    if (!selection) return;
    this.amendPage(selection.page, SELECTABLE_KINDS[selection.kind].restyle(selection.id, style));
  }

  createText(page: number, size: Size, { x, y }: Point): void {
    this.commitTextEdit();
    const { color, textSize: fontSize } = this.#state;
    const id = crypto.randomUUID();
    const width = textBoxWidth({}, size);
    const box = { id, x: clamp(x, 0, size.width - width), y, color, fontSize, width, text: '' };
    this.amendPage(page, (marks) => texts.add(box)(removeBlankBoxes(marks)));
    this.editText(page, id);
  }

  editText(page: number, id: string): void {
    const { selection, isEditing } = this.#state;
    if (isEditing && selection?.id === id) {
      this.focusField(); // it is open already
      return;
    }
    this.select({ page, kind: 'text', id });
    if (this.#state.selection?.id === id) this.#set({ isEditing: true });
  }

  get openNote(): { page: number; box: TextBox } | null {
    const { annotations, selection, isEditing } = this.#state;
    const box = isEditing && selection && texts.find(marksOn(annotations, selection.page), selection.id);
    return box ? { page: selection.page, box } : null;
  }

  /** After it was closed by mistake. One without text has vanished by then. */
  reopenText(page: number, box: TextBox): void {
    if (!texts.find(marksOn(this.#state.annotations, page), box.id)) this.amendPage(page, texts.add(box));
    this.editText(page, box.id);
  }

  /** `centre` tells the box's `y`, which changes with its lines. Returns the function that detaches the field and keeps its text. */
  attachField(field: TextField, centre?: () => number): () => void {
    this.#field = field;
    this.#centreOfField = centre;
    return () => {
      if (this.#field !== field) return;
      this.storeText();
      this.#field = undefined;
    };
  }

  /** After a control of the dock was used, typing goes on. */
  focusField(): void {
    this.#field?.focus({ preventScroll: true });
  }

  /** Writes the open field's value into its box, with the syllable that is still being composed. */
  storeText(): void {
    const { selection } = this.#state;
    const text = this.#field?.value;
    if (!selection || text === undefined) return;
    const write = texts.update(selection.id, (box) =>
      box.text === text ? box : { ...box, text, y: this.#centreOfField?.() ?? box.y },
    );
    this.changePage(selection.page, write);
  }

  /** Every end of typing comes through here. A box that is left blank vanishes. */
  commitTextEdit(): void {
    const { selection, isEditing } = this.#state;
    if (!selection || !isEditing) return;
    this.#set({ isEditing: false }); // first, since the field's blur event calls this function again
    this.#field?.blur();
    this.storeText();
    this.#field = undefined;
    const annotations = this.content;
    const remains = texts.find(marksOn(annotations, selection.page), selection.id);
    this.#set({ annotations, selection: remains ? selection : null });
  }

  finishTextEdit(): void {
    if (!this.#state.isEditing) return;
    this.commitTextEdit();
    if (this.#state.tool === 'text') this.#set({ tool: 'select' });
  }
}
