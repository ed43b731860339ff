import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { button } from './controls.ts';
import { inDatabase } from './look-inside.ts';
import type { OpenWindow } from './open-window.ts';

/** Goes to the library; what it returns uses it as a student would. */
export async function openLibrary(app: OpenWindow) {
  const { page, userData } = app;
  await app.goto('/library');
  const titles = page.locator('[data-library-title]');
  const tile = (name: string) =>
    page.locator('[data-library-selectable]').filter({ has: page.getByText(name, { exact: true }) });
  const press = (name: string) => button(page, name).click();
  const crumb = (name: string) => page.locator('[data-page-ancestors]').getByRole('link', { name });
  const arriveAt = (name: string) => page.getByRole('heading', { level: 1, name, exact: true }).waitFor();

  return {
    tile,
    press,
    crumb,
    arriveAt,
    bar: page.locator('[data-mivex-selection-bar]'),
    titles: () => titles.allTextContents(),
    /** What the page says went wrong. */
    alert: (words: string | RegExp) => page.getByRole('alert').filter({ hasText: words }).waitFor(),
    storedFiles: () =>
      readdirSync(inDatabase(app, ({ userId }) => join(userData, 'files/documents', userId))),
    /** Makes the database refuse, such as "DELETE ON documents". */
    refuse: (what: string) =>
      void inDatabase(app, ({ db }) =>
        db.exec(`CREATE TRIGGER refuse BEFORE ${what} BEGIN SELECT RAISE(ABORT, 'The disk is full.'); END`),
      ),
    pick: (files: Record<string, Uint8Array>) =>
      page
        .locator('[data-desktop-import]')
        .setInputFiles(
          Object.entries(files).map(([name, bytes]) => ({ name, mimeType: '', buffer: Buffer.from(bytes) })),
        ),
    async open(name: string) {
      await tile(name).getByRole('link').click();
      await arriveAt(name);
    },
    async createFolder(name: string) {
      await press('New folder');
      await page.getByLabel('Folder name').fill(name);
      await page.keyboard.press('Enter');
      await tile(name).waitFor();
    },
  };
}
