import { afterAll, expect, test } from 'vitest';
import { button } from '../controls.ts';
import { addLecture } from '../open-lecture.ts';
import { openWindow, shareBrowser } from '../open-window.ts';
import { textPdf } from '../pdfs/index.ts';
import { lectureId, openTool } from '../practising.ts';

afterAll(shareBrowser());

test('without ChatGPT, a tool says so in Korean before it begins, and leads to the settings', async () => {
  await using app = await openWindow({ locale: 'ko' });
  const { page, outside } = app;
  await page.evaluate(async () => {
    for (const { id } of await window.mivex.accounts()) await window.mivex.disconnect(id);
  });
  outside.requests.length = 0;
  const panel = await openTool(app, lectureId(app, '해시'), 'questions');
  await button(panel, '문제 세트 만들기').click();
  const notice = page.getByRole('alert').filter({ hasText: '설정에서 ChatGPT를 연결' });
  await notice.getByRole('button', { name: '설정 열기' }).click();
  await page.waitForURL(/settings#chatgpt-settings/);
  await page
    .getByRole('button', { name: /ChatGPT.*연결|다시 연결/ })
    .first()
    .waitFor();

  await app.goto('/assistant');
  await page.getByRole('textbox', { name: '메시지' }).fill('내일 마감인 과제는?');
  await page.keyboard.press('Enter');
  await page.getByRole('alert').filter({ hasText: '질문하려면 설정에서 ChatGPT를 연결' }).waitFor();
  await button(page, '보내기').click({ trial: true }); // nothing covers it
  expect(outside.requests).toEqual([]);
});

test('a refused keychain is asked for again only when the student needs it, and never holds up the pen', async () => {
  await using app = await openWindow({ lockedKeychain: true });
  const { page } = app;
  const asked = () => app.opened.filter((opened) => opened === 'keychain').length;
  const lecture = await addLecture(app, await textPdf({ lines: ['Fourier transform'] }));
  await lecture.open();
  const readAccounts = () => page.evaluate(() => window.mivex.accounts().catch(() => []));
  await readAccounts(); // refused once
  const before = asked();
  for (let pass = 0; pass < 3; pass++) {
    await page.evaluate(() => window.mivexLocal.drelo({ action: 'sync', force: false }));
    await readAccounts();
  }
  expect(asked()).toBe(before);

  await button(page, 'Create summary').click();
  await expect.poll(asked).toBe(before + 1);
  await lecture.press('Pen');
  await lecture.drag([50, 120], [200, 120]);
  await lecture.saved();
  await page
    .getByRole('alert')
    .filter({ hasText: /keyring/ })
    .first()
    .waitFor();
  expect(asked()).toBe(before + 1);
});
