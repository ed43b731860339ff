import { afterAll, afterEach, expect, test, vi } from 'vitest';
import { machineThatSleeps } from '../sleep.ts';
import { openDisplay, xdotool } from './display.ts';
import { startProgram } from './test-program.ts';
import { until } from './until.ts';

const display = await openDisplay();
const machine = machineThatSleeps();
afterEach(machine.wake);
afterAll(() => display.close());

test('the lid closes over a request: it is carried out once, and its answer, the news and a close all arrive', async () => {
  const onRequest = vi.fn(async () => {
    machine.sleep();
    return 'saved';
  });
  const onCloseRequest = vi.fn();
  await using program = await startProgram({ window: { onRequest, onCloseRequest } });
  const received = program.run(
    `Promise.all([host.request('save'), new Promise((resolve) => host.on('news', resolve))])`,
  );
  await until(() => expect(onRequest).toHaveBeenCalled());
  program.window.send('news', 'synced');
  program.desktop.quit();
  machine.wake();
  expect(await received).toEqual(['saved', 'synced']);
  expect(onRequest).toHaveBeenCalledTimes(1);
  expect(onCloseRequest).toHaveBeenCalledTimes(1);
  expect(program.onLoad).toHaveBeenCalledTimes(1);
});

test('a window whose page never comes back can still be closed', async () => {
  const onCloseRequest = vi.fn();
  await using program = await startProgram({ window: { onCloseRequest } });
  machine.sleep();
  xdotool('key', 'alt+F4');
  expect(await program.desktop.ended).toBeUndefined();
});
