// The rules that keep the PDF and the notes beside it on the same page.
import type { PdfJump, PdfJumpOptions } from './jump.ts';

/** Where in the notes the text about a page begins. */
interface PageAnchor {
  page: number;
  top: number;
}

export interface PdfJumpRequest {
  page: number;
  options?: PdfJumpOptions;
}

/** `anchors` are sorted by top. Of several pages that begin at the same place, `preferred` wins. */
export function pageAtReadingLine(anchors: readonly PageAnchor[], line: number, preferred?: number | null) {
  const reached = anchors.findLast(({ top }) => top <= line) ?? anchors[0];
  const together = anchors.filter(({ top }) => top === reached?.top);
  const anchor = together.find(({ page }) => page === preferred) ?? together[0];
  return anchor ? Math.round(anchor.page) : null;
}

export function notesJumpMovesReadingLine(
  anchors: readonly PageAnchor[],
  line: number,
  page: number,
): boolean {
  return pageAtReadingLine(anchors, line, page) !== page;
}

export function readingLinePage(
  anchors: readonly PageAnchor[],
  line: number,
  current: number | null,
  suppressed: number | null,
): number | null {
  if (suppressed !== null && pageAtReadingLine(anchors, line) === suppressed) return null;
  return pageAtReadingLine(anchors, line, current);
}

export function followPdfPage(
  page: number,
  pdfJump: ((page: number, options: PdfJumpOptions) => unknown) | null,
  setNotesDrivenPage: (page: number) => void,
  onFollowEnd: () => void,
  highlight = false,
): boolean {
  if (!pdfJump) return false;
  setNotesDrivenPage(page);
  pdfJump(page, { follow: true, highlight, onFollowEnd });
  return true;
}

/** Holds the page to which the notes are leading the PDF. */
export function createFollowTarget() {
  let armed: number | null = null;
  return {
    arm(page: number): void {
      armed = page;
    },
    clear(): void {
      armed = null;
    },
    current: (): number | null => armed,
  };
}

export function pendingFollowJump(
  pending: PdfJumpRequest | null,
  armed: number | null,
): PdfJumpRequest | null {
  return (
    pending ?? (armed === null ? null : { page: armed, options: { behavior: 'auto', highlight: false } })
  );
}

/** Returns the request if it must be tried again, otherwise null. */
export function retryPdfJump(request: PdfJumpRequest, pdfJump: PdfJump | null, enabled: boolean) {
  return enabled && pdfJump?.(request.page, request.options) ? null : request;
}

/** Returns the page if it must be tried again, otherwise null. */
export function retryNotesJump(
  page: number,
  notesJump: ((page: number) => boolean) | null,
  enabled: boolean,
) {
  return enabled && notesJump?.(page) ? null : page;
}

export function followLockAvailable(singlePane: boolean, leftCollapsed: boolean, rightCollapsed: boolean) {
  return singlePane || !(leftCollapsed || rightCollapsed);
}

/** While the notes lead the PDF to a page, the pages on the way must not scroll the notes. */
export function visiblePageFollow(page: number, armed: number | null) {
  return { mirrorToNotes: armed === null, nextTarget: armed === page ? null : armed };
}
