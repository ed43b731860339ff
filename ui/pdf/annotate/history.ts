import type { DocumentAnnotations, PageAnnotations } from '#core/schemas/annotations';
import { changedPages, joinMarks, marksOn } from '../marks/index.ts';

const DEPTH = 50;

/** Undo and redo over snapshots of the whole document. One step is one press with all that it causes. */
export class AnnotationHistory {
  #undo: DocumentAnnotations[] = [];
  #redo: DocumentAnnotations[] = [];
  /** What could be redone at the last press. */
  #redoBefore: DocumentAnnotations[] = [];
  /** The state at the last press. It becomes an undo step with the first change. */
  #pending: DocumentAnnotations | undefined;

  get canUndo() {
    return this.#undo.length > 0;
  }

  get canRedo() {
    return this.#redo.length > 0;
  }

  /** The state before the current step. */
  get #start() {
    return this.#pending ?? this.#undo.at(-1);
  }

  beginStep(current: DocumentAnnotations): void {
    this.#pending = current;
  }

  /** Puts the marks under every earlier state as well: otherwise an undo would erase them. */
  addStoredPage(page: number, marks: PageAnnotations): void {
    const withPage = (snapshot: DocumentAnnotations) =>
      new Map(snapshot).set(page, joinMarks(marks, marksOn(snapshot, page)));
    this.#undo = this.#undo.map(withPage);
    this.#redo = this.#redo.map(withPage);
    this.#redoBefore = this.#redoBefore.map(withPage);
    this.#pending &&= withPage(this.#pending);
  }

  /** Moves every earlier state onto another version of the document. `current` is already there. */
  moveTo(move: (state: DocumentAnnotations) => DocumentAnnotations, current: DocumentAnnotations): void {
    const isStep = (state: DocumentAnnotations, index: number, all: DocumentAnnotations[]) =>
      changedPages(state, all[index + 1] ?? current).length > 0;
    this.#undo = this.#undo.map(move).filter(isStep);
    this.#redo = this.#redo.map(move).filter(isStep);
    this.#redoBefore = this.#redoBefore.map(move);
    this.#pending &&= move(this.#pending);
  }

  record(changed: DocumentAnnotations): void {
    const start = this.#start;
    if (!start) return;
    const isBackAtStart = changedPages(start, changed).length === 0;
    if (isBackAtStart && !this.#pending) {
      // Undoing such a step would seem to do nothing.
      this.#pending = this.#undo.pop();
      this.#redo = this.#redoBefore;
    } else if (!isBackAtStart && this.#pending) {
      this.#undo = [...this.#undo, start].slice(-DEPTH);
      this.#redoBefore = this.#redo;
      this.#redo = [];
      this.#pending = undefined;
    }
  }

  /** Returns the state before the last press, as if that had never been. */
  takeBackStep(current: DocumentAnnotations): DocumentAnnotations {
    const start = this.#start ?? current;
    this.record(start);
    return start;
  }

  undo(current: DocumentAnnotations): DocumentAnnotations {
    return this.#travel(this.#undo, this.#redo, current);
  }

  redo(current: DocumentAnnotations): DocumentAnnotations {
    return this.#travel(this.#redo, this.#undo, current);
  }

  #travel(from: DocumentAnnotations[], to: DocumentAnnotations[], current: DocumentAnnotations) {
    const restored = from.pop();
    if (!restored) return current;
    to.push(current);
    this.#redoBefore = this.#redo;
    this.#pending = undefined;
    return restored;
  }
}
