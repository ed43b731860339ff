import type { Page } from 'playwright';

const formula =
  '<math display="block"><mi>X</mi><mo>(</mo><mi>ω</mi><mo>)</mo><mo>=</mo><msubsup><mo>∫</mo><mn>0</mn><mi>∞</mi>' +
  '</msubsup><mi>x</mi><mo>(</mo><mi>t</mi><mo>)</mo><msup><mi>e</mi><mrow><mo>−</mo><mi>j</mi><mi>ω</mi><mi>t</mi>' +
  '</mrow></msup><mi>d</mi><mi>t</mi></math>';
const row = '<tr><td>시간 이동</td><td>Time shift</td><td>위상만 바뀌고 크기는 그대로다</td></tr>';
const paragraph = `<p>${'푸리에 변환은 신호를 주파수 성분으로 나눈다. The transform is linear. '.repeat(6)}</p>`;

/** So many sheets of study notes, in the styles and fonts of the app that `page` shows. */
export async function studyPages(page: Page, sheets: number): Promise<string> {
  const styles = await page
    .locator('link[rel=stylesheet]')
    .evaluateAll((links) =>
      links.map((link) => `<link rel="stylesheet" href="${link.getAttribute('href')}">`),
    );
  const sheet = `<section><h1>푸리에 변환</h1>${(paragraph + formula).repeat(3)}<table>${row.repeat(10)}</table></section>`;
  return `<!doctype html>${styles.join('')}
    <style>section + section { break-before: page } td { border: 1px solid; padding: 4px }</style>
    ${sheet.repeat(sheets)}`;
}

/** Posts an export as the page does. */
export async function exportPdf(page: Page, request: object) {
  const { bytes, ...answer } = await page.evaluate(async (body) => {
    const start = performance.now();
    const response = await fetch('/api/study-pdf', { method: 'POST', body });
    const bytes = new Uint8Array(await response.arrayBuffer());
    return { status: response.status, milliseconds: performance.now() - start, bytes };
  }, JSON.stringify(request));
  return { ...answer, body: Buffer.from(bytes) };
}
