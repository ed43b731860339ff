/*
 * Tests the cache behind listModels: how long a list is served, when it is renewed, and which
 * answers are refused. Each test opens its own student, signs in, and queues answers for the next
 * request to '/models'. The clock is moved by hand, and latches hold a request open while the
 * account changes under it.
 */
import { expect, test } from 'vitest';
import { latch } from '../../../test/latch.ts';
import { advanceClock, openChatGPT } from '../../../test/open-chatgpt.ts';
import { listModels } from './index.ts';

/**
 * The null entry must be dropped without costing the list its valid model.
 */
const only = (slug: string) =>
  Response.json({ models: [{ slug, display_name: slug, visibility: 'list' }, null] });

test('the list is kept for five minutes, then renewed without making anyone wait', async () => {
  const { auth, outside, signInAs, sentTo } = await openChatGPT();
  await signInAs('garam');
  const [models] = await Promise.all([listModels(auth), listModels(auth)]);
  expect(models.map(({ name }) => name)).toEqual(['Sol', 'Luna', 'Terra']);
  // 290 s is still inside the 300 s of freshness, so the one request that both first calls shared
  // is enough.
  advanceClock(290);
  await listModels(auth);
  expect(sentTo('/models')).toHaveLength(1);

  // At 310 s the list is stale: the first call gets it at once and starts a renewal, which the
  // refresh call joins and sees fail. The old list then stands for another 30 s, so no third
  // request is made.
  advanceClock(20);
  outside.answerNext('/models', () => new Response(null, { status: 500 }));
  expect(await listModels(auth)).toEqual(models);
  await expect(listModels(auth, { refresh: true })).rejects.toThrow('could not finish');
  expect(await listModels(auth)).toEqual(models);
  expect(sentTo('/models')).toHaveLength(2);

  advanceClock(31);
  outside.answerNext('/models', () => only('newer'));
  expect(await listModels(auth)).toEqual(models);
  await expect.poll(() => listModels(auth)).toEqual([{ id: 'newer', name: 'newer' }]);
});

test('after a switch, the other account’s models are never answered', async () => {
  const { auth, outside, signInAs } = await openChatGPT();
  const garam = await signInAs('garam');
  await signInAs('mina');
  await listModels(auth);
  const [asked, answered] = [latch(), latch()];
  outside.answerNext('/models', async () => {
    asked.open();
    await answered.opened;
    return only('for-mina');
  });
  // This request belongs to mina and is still open when garam is selected, so its answer must
  // neither be returned nor stored.
  const late = listModels(auth, { refresh: true });
  await asked.opened;
  auth.select(garam);
  outside.answerNext('/models', () => only('for-garam'));
  expect(await listModels(auth)).toMatchObject([{ id: 'for-garam' }]);
  answered.open();
  await expect(late).rejects.toThrow('Your ChatGPT account changed. Try again.');
  expect(await listModels(auth)).toMatchObject([{ id: 'for-garam' }]);
});

// The second body is one byte over the limit of 5 MiB.
test.each([
  ['is no list', '<html>', 'did not return an available model list'],
  ['is without end', ' '.repeat(5 * 2 ** 20 + 1), 'too large'],
])('an answer that %s is refused', async (_, body, reason) => {
  const { auth, outside, signInAs } = await openChatGPT();
  await signInAs('garam');
  outside.answerNext('/models', () => new Response(body));
  await expect(listModels(auth)).rejects.toThrow(reason);
});
