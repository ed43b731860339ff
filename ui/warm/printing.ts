import { printStudyPdf } from '../data/study-pdf.ts';

/** The host ends its printing browser after some idle minutes. */
const STAYS_WARM_MS = 60_000;
let warmUntil = 0;

/** The host's first print starts a browser, which takes longer than the print. Called when an export may follow. */
export function warmPrinting(): void {
  if (Date.now() < warmUntil) return;
  warmUntil = Date.now() + STAYS_WARM_MS;
  printStudyPdf('Mivex', 'portrait').catch(() => {}); // a real export shows its own failure
}
