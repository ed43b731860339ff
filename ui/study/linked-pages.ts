import { createRef, useEffect, useState } from 'react';
import {
  createFollowTarget,
  followLockAvailable,
  type PdfJump,
  type PdfJumpOptions,
  type PdfJumpRequest,
  pendingFollowJump,
  retryNotesJump,
  retryPdfJump,
  visiblePageFollow,
} from '../pdf/viewer/index.ts';
import type { WorkspaceLayout } from './layout.ts';

const RETRY_MS = 100;
/** How long a pane that is shown again takes to get its final width. */
const SETTLED_MS = { narrow: 32, split: 220 };

/** False when the notes can't scroll to the page yet. */
export type NotesJump = (page: number) => boolean;

/** Carries jumps between the PDF and the study tools, and keeps each until the other side can take it. */
export class LinkedPages {
  readonly pdfJump = createRef<PdfJump>();
  readonly notesJump = createRef<NotesJump>();
  readonly currentPage = { current: 1 };
  readonly #target = createFollowTarget();
  #pending: PdfJumpRequest | null = null;
  #isPdfShown = false;
  #isMirroring = false;
  #pdfTimer?: number;
  #notesTimer?: number;

  jump(page: number, options?: PdfJumpOptions): void {
    if (!options?.follow) this.#target.clear();
    this.#pending = { page, options };
    this.#tryPdf();
    if (this.#isPdfShown) return;
    // A hidden PDF jumps when it is shown again. It doesn't scroll smoothly, since the opening of its pane would
    // interrupt that.
    this.#pending = {
      page,
      options: { behavior: 'auto', highlight: !options?.follow && options?.highlight },
    };
  }

  readonly onVisiblePageChange = (page: number): void => {
    this.currentPage.current = page;
    const { mirrorToNotes, nextTarget } = visiblePageFollow(page, this.#target.current());
    if (nextTarget === null) this.#target.clear();
    if (mirrorToNotes) this.mirror();
  };

  readonly onNotesDrivenPageChange = (page: number): void => {
    if (page < 1 || page === this.currentPage.current) {
      const isOnTheWay = this.#target.current() !== null;
      this.#target.clear();
      // The student has stopped the PDF before it was there, so now it leads.
      if (page < 1 && isOnTheWay) this.mirror();
    } else {
      clearTimeout(this.#notesTimer); // the notes lead now: no page on the way may scroll them back
      this.#target.arm(page);
    }
  };

  /** Brings the notes to the PDF's page, if they are locked to it and in view. */
  readonly mirror = (): void => {
    clearTimeout(this.#notesTimer);
    const isRefused =
      retryNotesJump(this.currentPage.current, this.notesJump.current, this.#isMirroring) !== null;
    if (isRefused && this.#isMirroring) this.#notesTimer = setTimeout(this.mirror, RETRY_MS);
  };

  /** Call this when the PDF is shown, and the returned function when it is hidden again. */
  showPdf(): () => void {
    this.#isPdfShown = true;
    this.#pending = pendingFollowJump(this.#pending, this.#target.current());
    this.#tryPdf();
    return () => {
      this.#isPdfShown = false;
      clearTimeout(this.#pdfTimer);
    };
  }

  /** Returns the function that ends it. */
  startMirroring(settledMs: number): () => void {
    this.#isMirroring = true;
    const frame = requestAnimationFrame(this.mirror);
    const settled = setTimeout(this.mirror, settledMs);
    return () => {
      this.#isMirroring = false;
      cancelAnimationFrame(frame);
      clearTimeout(settled);
      clearTimeout(this.#notesTimer);
    };
  }

  #tryPdf(): void {
    clearTimeout(this.#pdfTimer);
    this.#pending &&= retryPdfJump(this.#pending, this.pdfJump.current, true);
    if (this.#pending && this.#isPdfShown) this.#pdfTimer = setTimeout(() => this.#tryPdf(), RETRY_MS);
  }
}

export function useLinkedPages({ narrow, collapsed, isVisible, reveal }: WorkspaceLayout) {
  const [pages] = useState(() => new LinkedPages());
  const [locked, setLocked] = useState(false);
  const lockAvailable = followLockAvailable(narrow, collapsed === 'document', collapsed === 'study');
  if (locked && !lockAvailable) setLocked(false);

  const isPdfShown = isVisible('document');
  const isMirroring = locked && isVisible('study');
  useEffect(() => (isPdfShown ? pages.showPdf() : undefined), [pages, isPdfShown]);
  useEffect(
    () => (isMirroring ? pages.startMirroring(narrow ? SETTLED_MS.narrow : SETTLED_MS.split) : undefined),
    [pages, isMirroring, narrow],
  );

  function jumpToPage(page: number, options?: PdfJumpOptions) {
    if (!options?.follow) reveal('document');
    pages.jump(page, options);
  }

  return { pages, jumpToPage, locked, lockAvailable, setLocked };
}
