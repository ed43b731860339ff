import { expect, onTestFinished, test, vi } from 'vitest';
import type { PdfJump } from '../pdf/viewer/index.ts';
import { LinkedPages } from './linked-pages.ts';

function link() {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const pages = new LinkedPages();
  const pdf = vi.fn<PdfJump>(() => true);
  const notes = vi.fn((_page: number) => true);
  pages.pdfJump.current = pdf;
  pages.notesJump.current = notes;
  return { pages, pdf, notes };
}

test('a jump waits until the PDF shows and is laid out, and then happens once', () => {
  const { pages, pdf } = link();
  pdf.mockReturnValue(false);
  pages.jump(7);
  const hide = pages.showPdf();
  vi.advanceTimersByTime(300);
  pdf.mockClear().mockReturnValue(true);
  vi.advanceTimersByTime(1000);
  hide();
  pages.showPdf();
  expect(pdf.mock.calls).toEqual([[7, { behavior: 'auto' }]]);
});

test('a hidden PDF that has followed the notes shows their page when it comes back', () => {
  const { pages, pdf } = link();
  pages.onNotesDrivenPageChange(4);
  pages.jump(4, { follow: true });
  pages.onVisiblePageChange(4);
  pages.showPdf();
  expect(pdf).toHaveBeenLastCalledWith(4, { behavior: 'auto', highlight: false });
});

test('locked notes follow the PDF, but not through the pages that they lead it past', () => {
  const { pages, notes } = link();
  pages.onVisiblePageChange(2);
  expect(notes).not.toHaveBeenCalled();
  const unlock = pages.startMirroring(220);
  vi.advanceTimersByTime(1000);
  expect(notes).toHaveBeenLastCalledWith(2);

  notes.mockClear();
  pages.onNotesDrivenPageChange(4);
  for (const page of [3, 4, 5]) pages.onVisiblePageChange(page);
  expect(notes.mock.calls).toEqual([[5]]);

  notes.mockClear().mockReturnValue(false);
  pages.onVisiblePageChange(6);
  vi.advanceTimersByTime(100);
  unlock();
  vi.advanceTimersByTime(1000);
  expect(notes.mock.calls).toEqual([[6], [6]]);
});

test('a student who stops the PDF on its way to the notes has them come to where it is', () => {
  const { pages, notes } = link();
  pages.onVisiblePageChange(20);
  pages.startMirroring(220);
  vi.advanceTimersByTime(1000);
  notes.mockClear();
  for (const [page, stopsAt] of [
    [4, 12],
    [10, 10],
  ] as const) {
    pages.onNotesDrivenPageChange(page);
    pages.onVisiblePageChange(stopsAt);
    pages.onNotesDrivenPageChange(0);
  }
  expect(notes.mock.calls).toEqual([[12]]);
});

test('notes that had no section for the page stay where the student scrolls them next', () => {
  const { pages, notes } = link();
  pages.onVisiblePageChange(10);
  notes.mockReturnValue(false);
  pages.startMirroring(220);
  vi.advanceTimersByTime(1000);
  notes.mockClear().mockReturnValue(true);
  pages.onNotesDrivenPageChange(2);
  pages.onVisiblePageChange(4);
  vi.advanceTimersByTime(1000);
  expect(notes).not.toHaveBeenCalled();
});
