import { expect, test } from 'vitest';
import { finishPendingWork, flushPendingSaves, holdClose, registerPendingSave } from './pending-saves.ts';

const nextFrame = () => new Promise(requestAnimationFrame);

test('a failed save is reported after the others have ended, and is tried again', async () => {
  const saved: string[] = [];
  let isDiskFull = true;
  const owners = [
    registerPendingSave(async () => {
      if (isDiskFull) throw new Error('full');
      saved.push('quick');
    }),
    registerPendingSave(() => nextFrame().then(() => void saved.push('slow'))),
  ];
  await expect(flushPendingSaves()).rejects.toThrow('full');
  expect(saved).toEqual(['slow']);

  isDiskFull = false;
  await flushPendingSaves();
  expect(saved).toEqual(['slow', 'quick', 'slow']);
  for (const unregister of owners) unregister();
});

test('the last save of an owner that has gone counts while it runs, and no longer', async () => {
  registerPendingSave(() => nextFrame().then(() => Promise.reject(new Error('full'))))();
  await expect(flushPendingSaves()).rejects.toThrow('full');
  await flushPendingSaves();
});

test('what is written while the closing waits for an import is saved too', async () => {
  let [written, saved] = ['first line', ''];
  const unregister = registerPendingSave(async () => {
    saved = written;
  });
  holdClose(
    nextFrame().then(() => {
      written = 'second line';
    }),
  );
  await finishPendingWork();
  expect(saved).toBe('second line');
  unregister();
});

test('closing waits for what its last save has begun', async () => {
  const done: string[] = [];
  const unregister = registerPendingSave(async () => {
    if (!done.length) holdClose(nextFrame().then(() => done.push('stamped')));
  });
  await finishPendingWork();
  expect(done).toContain('stamped');
  unregister();
});
