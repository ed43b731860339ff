import type { Rect } from '../marks/index.ts';
import { clampPage } from './reading-state.ts';

export interface PdfJumpOptions {
  /** How a plain jump scrolls; smoothly unless said otherwise. */
  behavior?: 'auto' | 'smooth';
  /** False leaves out the ring that flashes around the page. */
  highlight?: boolean;
  /**
   * Leads at once to this part of the page, in shares of its size, and only if that is out of view. The tools stay: the
   * next click is for them.
   */
  reveal?: Rect;
  /** The PDF is following the notes: it glides there, and tells when it starts and ends. */
  follow?: boolean;
  onFollowStart?(): void;
  /** Called once, whether the jump arrives or the student interrupts it. */
  onFollowEnd?(): void;
}

/** False when the pages aren't laid out yet; the caller may try again. */
export type PdfJump = (page: number, options?: PdfJumpOptions) => boolean;

interface DocumentView {
  shown: boolean;
  listJump: PdfJump | null;
  pageCount: number;
  setPage(page: number): void;
}

/** A hidden PDF can't scroll, but it keeps up with the notes. */
export function jumpToPdfPage(view: DocumentView, page: number, options?: PdfJumpOptions): boolean {
  if (view.shown) return view.listJump?.(page, options) ?? false;
  if (!options?.follow || view.pageCount < 1) return false;
  options.onFollowStart?.();
  view.setPage(clampPage(page, view.pageCount));
  options.onFollowEnd?.();
  return true;
}
