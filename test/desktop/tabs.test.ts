import { chromium } from 'playwright';
import { expect, test } from 'vitest';
import { browserOptions } from '../browser.ts';
import { startProgram } from './test-program.ts';

test('a tab whose place another has taken hears that the program goes on there', async () => {
  await using program = await startProgram({ byAddress: true });
  const browser = await chromium.launch(browserOptions);
  const student = await browser.newContext();
  const [first, second] = [await student.newPage(), await student.newPage()];
  await first.goto(program.address);
  await first.evaluate('void (silence = new Promise((hear) => host.onSilence(hear)))');
  await second.goto(new URL(program.address).origin);
  expect(await first.evaluate('silence')).toBe('elsewhere');
  const refused = await first.evaluate('host.request("any").catch(({ code }) => code)');
  expect(refused).toBe('openElsewhere');
  await browser.close();
});
