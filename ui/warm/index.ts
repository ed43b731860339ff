// Does ahead what a student's first use would wait for. ARCHITECTURE.md lists what each step wins.
import { SEOUL_TIME_ZONE } from '#shared/seoul';
import type { Workspace } from './reading.tsx';

export function warmDates(): void {
  new Intl.DateTimeFormat(undefined, { timeZone: SEOUL_TIME_ZONE });
}

/** Ends when `signal` aborts: a student has opened a lecture, which then needs every processor. */
export async function warmReading(loadWorkspace: () => Promise<Workspace>, signal: AbortSignal) {
  const { startPdfEngine, warmPdfEngine } = await import('../pdf/engine/index.ts');
  const started = startPdfEngine();
  const workspace = await loadWorkspace();
  const { warmHandwriting, warmLastLecture, warmWorkspace } = await import('./reading.tsx');
  await started;
  const steps = [() => warmWorkspace(workspace, signal), warmLastLecture, warmHandwriting, warmPdfEngine];
  for (const step of steps) if (!signal.aborted) await step(signal);
}
