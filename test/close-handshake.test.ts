import { afterAll, expect, test } from 'vitest';
import { CloseHandshake } from '../src/main/close-handshake.ts';
import { openDisplay, xdotool } from './desktop/display.ts';
import { startProgram } from './desktop/test-program.ts';
import { until } from './desktop/until.ts';

const display = await openDisplay();
afterAll(() => display.close());

test('the window closes after the edits are saved; when they are not, the student decides', async () => {
  const closing = new CloseHandshake();
  await using program = await startProgram({
    window: {
      onCloseRequest: () => closing.begin(program.window),
      onRequest: async (_, answer) => closing.answer(answer),
    },
  });
  const savingEnds = (saved: boolean) => program.run(`{ finish(${saved}); }`);
  await program.run(`{
    host.on('app:before-close', async (id) => {
      const saved = await new Promise((finish) => { window.finish = finish; });
      host.request('app:close-ready', { id, saved });
    });
  }`);

  xdotool('key', 'alt+F4');
  await until(async () => expect(await program.run('typeof finish')).toBe('function'));
  await savingEnds(false);
  const question = 'document.querySelector("desktop-surface") !== null';
  await until(async () => expect(await program.run(question)).toBe(true));
  xdotool('key', 'Return'); // Keep open

  xdotool('key', 'alt+F4');
  await program.run('new Promise((wait) => setTimeout(wait, 300))');
  await savingEnds(true);
  await program.desktop.ended;
});
