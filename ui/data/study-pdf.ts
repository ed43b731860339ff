/** Has the host print a whole HTML page. */
export async function printStudyPdf(html: string, orientation: 'portrait' | 'landscape'): Promise<Blob> {
  const response = await fetch('/api/study-pdf', {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ html, orientation }),
  });
  if (!response.ok) throw new Error('Could not create the PDF export');
  return response.blob();
}

/** The host ends its printing browser after some idle minutes. */
const STAYS_WARM_MS = 60_000;
let warmUntil = 0;

/** The host's first print starts a browser, which takes longer than the print. Called when an export may follow. */
export function warmUpPrinting(): void {
  if (Date.now() < warmUntil) return;
  warmUntil = Date.now() + STAYS_WARM_MS;
  printStudyPdf('Mivex', 'portrait').catch(() => {}); // a real export shows its own failure
}
