import { afterAll, expect, test } from 'vitest';
import { openDisplay, xdotool } from './display.ts';
import { browserProcesses } from './processes.ts';
import { startProgram } from './test-program.ts';
import { until } from './until.ts';

const display = await openDisplay();
afterAll(() => display.close());

test('a page that hangs begins anew, or closes when the student wanted that', async () => {
  await using program = await startProgram({ hangLimit: 3 });
  program.run('{ while (true); }').catch(() => {});
  await until(() => expect(program.onLoad).toHaveBeenCalledTimes(2));
  expect(await program.run('1 + 1')).toBe(2);
  program.run('{ while (true); }').catch(() => {});
  xdotool('key', 'alt+F4');
  await program.desktop.ended;
  expect(program.onLoad).toHaveBeenCalledTimes(2);
});

test('after a crash of the page the bridge works again; the end of the browser is a failure', async () => {
  await using program = await startProgram({});
  for (const renderer of await browserProcesses(program.userData, '--type=renderer')) kill(renderer);
  await until(() => expect(program.onLoad).toHaveBeenCalledTimes(2));
  expect(await program.run('1 + 1')).toBe(2);

  for (const browser of await browserProcesses(program.userData)) kill(browser);
  expect((await program.desktop.ended)?.message).toContain('The browser has ended (SIGKILL).');
});

function kill(id: number): void {
  try {
    process.kill(id, 'SIGKILL');
  } catch {
    // it has ended together with another process
  }
}
