/*
 * Pins down how a Resource orders loads, edits and failures when answers arrive late. The tests
 * hold each request open and settle it by hand, so they decide what happens between the start of a
 * load and its answer.
 */
import { expect, test, vi } from 'vitest';
import { Resource } from './resource.ts';

function slowResource() {
  const asked: { answer(value: string): void; fail(error: Error): void }[] = [];
  const resource = new Resource(
    () => new Promise<string>((resolve, reject) => asked.push({ answer: resolve, fail: reject })),
  );
  // Waits until the loader has been called index + 1 times, since a load need not start at once.
  const request = (index: number) => vi.waitUntil(() => asked[index], { interval: 1 });
  return { resource, asked, request };
}

test('a burst of changes during a load costs one more load', async () => {
  const { resource, asked, request } = slowResource();
  resource.subscribe(() => {});
  const first = await request(0);
  // All twenty fall within request 0 and share request 1, which makes two requests instead of
  // twenty-one.
  for (let change = 0; change < 20; change++) resource.invalidate();
  first.answer('old');
  (await request(1)).answer('new');
  expect([await resource.load(), asked.length]).toEqual(['new', 2]);
});

test('a load that began before an edit never takes the edit back', async () => {
  const { resource, request } = slowResource();
  const shown: unknown[] = [];
  resource.subscribe(() => shown.push(resource.state().value));
  const first = await request(0);
  resource.set('moved');
  first.answer('unmoved');
  (await request(1)).answer('moved and stored');
  await resource.load();
  // 'unmoved' is missing here: the edit came after request 0 began, so its answer is dropped and
  // request 1 is awaited.
  expect(shown).toEqual(['moved', 'moved and stored']);
});

test('a failure keeps the last value, and the next load mends it', async () => {
  const { resource, request } = slowResource();
  resource.set('kept');
  const failing = resource.load({ force: true });
  (await request(0)).fail(new Error('gone'));
  await expect(failing).rejects.toThrow('gone');
  expect(resource.state()).toEqual({ value: 'kept', error: new Error('gone') });

  // Needs no force: after a failure, a plain load asks again although a value is still held.
  const mending = resource.load();
  (await request(1)).answer('new');
  await mending;
  expect(resource.state()).toEqual({ value: 'new' });
});

test('an edit stays on screen through loads that lack it, and goes when it could not be stored', async () => {
  const { resource, request } = slowResource();
  resource.set('list');
  let refuse = (_: Error) => {};
  const storing = new Promise((_, reject) => {
    refuse = reject;
  });
  const editing = resource.edit((list) => `${list}, moved`, storing);
  expect(resource.state().value).toBe('list, moved');

  const meanwhile = resource.load({ force: true });
  // This answer lacks the move, but the edit is applied on top of it for as long as storing is
  // pending.
  (await request(0)).answer('longer list');
  await meanwhile;
  expect(resource.state().value).toBe('longer list, moved');

  refuse(new Error('full'));
  (await request(1)).answer('longer list');
  await expect(editing).rejects.toThrow('full');
  expect(resource.state().value).toBe('longer list');
});
