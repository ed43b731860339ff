import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import { openWindow } from '../open-window.ts';
import { lookAt } from '../pdfs/other-reader.ts';
import { exportPdf, studyPages } from '../study-pages.ts';

const app = await openWindow({ student: 'new' });
afterAll(() => app[Symbol.asyncDispose]());

test('study notes become numbered A4 pages in the app’s font, without a ChatGPT account', async () => {
  const { body } = await exportPdf(app.page, {
    html: await studyPages(app.page, 10),
    orientation: 'portrait',
  });
  const { text } = lookAt(body, 10);
  expect(text).toContain('위상만 바뀌고 크기는 그대로다');
  expect(text).toContain('10 / 10');
  expect(body.toString('latin1')).toMatch(/\/MediaBox \[0 0 59\d[.\d]* 84\d/);
  expect(body.toString('latin1')).toContain('Pretendard');
});

test('a name is set in the app’s font, which loads whole only for letters that none of its pieces has', async () => {
  const loadsWhole = (name: string) =>
    app.page.evaluate(async (name) => {
      const title = document.body.appendChild(document.createElement('h1'));
      title.textContent = name;
      title.getBoundingClientRect();
      await document.fonts.ready;
      return performance.getEntriesByType('resource').some((file) => /Variable-[^.]*\.woff2/.test(file.name));
    }, name);
  expect([await loadsWhole('Poincaré, 푸앵카레 ✓'), await loadsWhole('Schrödinger')]).toEqual([false, true]);
});

test('the notes of a hundred pages of formulas are printed, however long their typesetting is', async () => {
  const html = `<p>Notes</p>${'<span style="height: 0.8em"></span>'.repeat(120_000)}`;
  expect(html.length).toBeGreaterThan(4_000_000);
  const { status, body } = await exportPdf(app.page, { html, orientation: 'portrait' });
  expect([status, lookAt(body).text]).toEqual([200, expect.stringContaining('Notes')]);
});

test('a printed page runs no script, stays, and reaches nothing but the app’s styles', async () => {
  const asked = vi.fn();
  const server = createServer().on('connection', (socket) => asked(socket.destroy()));
  await once(server.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void server.close());
  const remote = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const html = `<link rel="preconnect" href="${remote}"><link rel="stylesheet" href="${remote}/a.css">
    <meta http-equiv="refresh" content="0; url=${remote}">
    <p>Notes</p><script>document.write('Script')</script><iframe src="${remote}"></iframe>
    <p><img src="${remote}/a.png" alt="Remote" onerror="this.alt = 'Handler'">
    <p><img src="/favicon.svg" alt="Outside"><p><img src="/assets/..%2Ffavicon.svg" alt="Escaped">`;
  const { body } = await exportPdf(app.page, { html, orientation: 'landscape' });
  expect(lookAt(body).text.match(/[A-Z]\w+/g)).toEqual(['Notes', 'Remote', 'Outside', 'Escaped']);
  expect(body.toString('latin1')).toMatch(/\/MediaBox \[0 0 84\d[.\d]* 59\d/);
  expect(asked).not.toHaveBeenCalled();
});

test.each([
  { html: '', orientation: 'portrait' },
  { html: 'Notes', orientation: 'Portrait' },
  { html: 'Notes', orientation: 'portrait', path: '/' },
])('%j is refused', async (request) => {
  const { status, body } = await exportPdf(app.page, request);
  expect([status, JSON.parse(String(body))]).toEqual([400, { error: 'Could not create the PDF export.' }]);
});
