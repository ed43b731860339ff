import { expect, test } from 'vitest';
import { Queue } from './queue.ts';

test('work takes turns, a failure stops nothing, and idle waits for late arrivals too', async () => {
  const queue = new Queue();
  const done: string[] = [];
  const slowly = (name: string) => async () => {
    await Promise.resolve().then().then().then();
    done.push(name);
  };
  const first = queue.run(slowly('first'));
  const refused = expect(queue.run(() => Promise.reject(new Error('full')))).rejects.toThrow('full');
  void queue.run(() => done.push('third'));
  void first.then(() => queue.run(slowly('late')));

  await Promise.all([queue.idle(), refused]);
  expect(done).toEqual(['first', 'third', 'late']);
  expect(queue.size).toBe(0);
});
