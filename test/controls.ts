// Uses the controls of a page as a student does.
import { readFile } from 'node:fs/promises';
import type { Locator, Page } from 'playwright';

export const button = (within: Pick<Locator, 'getByRole'>, name: string | RegExp) =>
  within.getByRole('button', { name, exact: true });

export const sidebarLink = (page: Page, name: string) =>
  page.getByRole('complementary').getByRole('link', { name });

/** An item of the open menu. The menu before it may still be fading out. */
export const menuItem = (page: Page, name: string | RegExp) =>
  page.locator('[role="menu"][data-open]').getByRole('menuitem', { name });

/** The file that a click on `control` downloads. */
export async function download(control: Locator) {
  const [file] = await Promise.all([control.page().waitForEvent('download'), control.click()]);
  return { name: file.suggestedFilename(), bytes: await readFile(await file.path()) };
}

export async function pickPdf(control: Locator, name: string, pdf: Uint8Array): Promise<void> {
  const [chooser] = await Promise.all([control.page().waitForEvent('filechooser'), control.click()]);
  await chooser.setFiles({ name, mimeType: 'application/pdf', buffer: Buffer.from(pdf) });
}
