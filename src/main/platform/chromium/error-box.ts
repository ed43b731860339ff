import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Browser } from './browser.ts';
import { blankAddress } from './page-server.ts';
import { guardPages } from './pages.ts';

const escaped = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;');

/** Has a profile of its own: the user-data folder may be what is wrong. */
export async function showErrorBox(title: string, text: string): Promise<void> {
  const html = `<title>${escaped(title)}</title>
    <body style="color-scheme: light dark; font: 14px/1.5 system-ui; margin: 28px">
    <h1 style="font-size: 17px">${escaped(title)}</h1>
    <p style="white-space: pre-wrap; word-break: keep-all; overflow-wrap: anywhere">${escaped(text)}`;
  const profile = await mkdtemp(join(tmpdir(), 'error-box-'));
  try {
    const browser = new Browser(profile, [`--app=${blankAddress}`, '--window-size=560,300']);
    const { page } = await guardPages(browser, async () => {});
    await page.send('Page.navigate', { url: `data:text/html;charset=utf-8,${encodeURIComponent(html)}` });
    await browser.ended;
  } finally {
    await rm(profile, { recursive: true, maxRetries: 5 });
  }
}
