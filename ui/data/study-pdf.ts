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
