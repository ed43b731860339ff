// What the workspace hands to the study tools.
import type { RefObject } from 'react';
import type { ScreenshotCapture } from '../../pdf/images/index.ts';
import type { OpenDocumentSource } from '../../pdf/pane/index.ts';
import type { PdfJumpOptions } from '../../pdf/viewer/index.ts';
import type { NotesJump } from '../linked-pages.ts';

export interface ToolProps {
  userId: string;
  documentId: string;
  /** Empty until the document is open. */
  sourceRef: RefObject<OpenDocumentSource | null>;
  /** Brings the PDF into view, unless it only follows the notes. */
  jumpToPage(page: number, options?: PdfJumpOptions): void;
}

/** The summary's side of scrolling together with the PDF. */
export interface NotesLink {
  /** The summary stores its function for jumps here. */
  notesJumpRef: RefObject<NotesJump | null>;
  scrollLocked: boolean;
  scrollLockAvailable: boolean;
  onScrollLockedChange(locked: boolean): void;
  onScrollLockResync(): void;
  onNotesDrivenPageChange(page: number): void;
}

/** The tutor's side of picking a region of the PDF. */
export interface CaptureLink {
  canCaptureScreenshot: boolean;
  screenshotCaptureActive: boolean;
  capturedScreenshot: ScreenshotCapture | null;
  onToggleScreenshotCapture(): void;
  onCancelScreenshotCapture(): void;
  onScreenshotConsumed(): void;
}

export interface SummaryPanelProps extends ToolProps, NotesLink {
  /** How often marks were saved since the document was opened. */
  annotationRevision: number;
  compactSettings: boolean;
  onAskTutor(prompt: string): void;
}

export interface TutorTabProps extends ToolProps, CaptureLink {
  currentPageRef: RefObject<number>;
  pendingPrompt: string | null;
  onPromptConsumed(): void;
}
