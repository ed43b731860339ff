import { expect, test } from 'vitest';
import { openWindow } from '../open-window.ts';

test('the student changes their courses, loses the connection and gets it back', async () => {
  await using app = await openWindow();
  const { page, outside } = app;
  const toolbar = (kind: string) => page.locator(`[data-sync-status=${kind}]`);
  const section = page.getByRole('region', { name: 'Drelo / Canvas' });

  await toolbar('synced').waitFor();
  outside.answerNext('/courses?', () => new Response(null, { status: 401 }));
  await toolbar('synced').click();
  await toolbar('disconnected').click();
  await section.getByText('Drelo did not accept the saved token.').waitFor();
  await section.getByLabel('API token').fill('a-new-token-of-garam');
  await page.keyboard.press('Enter');

  await section.getByText('Courses to sync · 5 selected').click();
  const saved = section.getByRole('button', { name: 'Save courses', disabled: true });
  await section.getByRole('checkbox', { name: 'Quantum Physics I' }).uncheck();
  await section.getByRole('checkbox', { name: 'Quantum Physics I' }).check();
  await saved.waitFor();
  await section.getByRole('checkbox', { name: 'Quantum Physics I' }).uncheck();
  await section.getByRole('button', { name: 'Save courses' }).click();
  await page.locator('#desktop-sidebar').getByText('Archived').waitFor();
  await saved.and(page.locator(':focus')).waitFor();

  await app.restart();
  await toolbar('synced').waitFor();
  expect(outside.requests.at(-1)?.headers.get('authorization')).toBe('Bearer a-new-token-of-garam');
  await app.goto('/settings');
  await section.getByText('Courses to sync · 4 selected').waitFor();
  await section.getByRole('button', { name: 'Edit connection' }).click();
  await section.getByLabel('API token').and(page.locator(':focus')).waitFor();
  await section.getByRole('button', { name: 'Disconnect' }).click();
  await toolbar('disconnected').waitFor();
  await section.getByText('Your courses, ready to study').waitFor();
  expect(app.problems).toEqual([]);
});

test('a course that the site lists later is named on Home until the student has chosen, even for none', async () => {
  await using app = await openWindow();
  const { page, outside } = app;
  const [known] = outside.lms.courses;
  const record = { ...known?.record, id: 9000, name: 'Ethics' };
  const lists = { announcements: [], discussions: [], assignments: [], pages: [], files: [], modules: [] };
  outside.lms.courses.push({ record, lists, unlistedPages: [], unlistedFiles: [], closed: {} });

  await page.locator('[data-sync-status=synced]').click();
  const notice = page.getByRole('main').getByRole('status').filter({ hasText: 'Ethics' });
  await notice.getByRole('link', { name: 'Choose courses' }).click();
  const section = page.getByRole('region', { name: 'Drelo / Canvas' });
  await section.getByRole('checkbox', { name: 'Ethics', checked: false }).waitFor();
  await section.getByRole('button', { name: 'Save courses' }).click();
  await section.getByRole('button', { name: 'Save courses', disabled: true }).waitFor();

  await page.locator('#desktop-sidebar').getByRole('link', { name: 'Home' }).click();
  await page.getByRole('region', { name: 'Your courses' }).waitFor();
  await notice.waitFor({ state: 'detached' });
  expect(app.problems).toEqual([]);
});
