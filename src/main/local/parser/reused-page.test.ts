import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { HiddenPageTimeout } from '../../platform/port.ts';
import type { ParserPage, WithParser } from './page.ts';
import { reusingPages } from './reused-page.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A page that takes 100 s for each picture, and forever for the text. */
const parser = {
  call: (call: string) =>
    new Promise((resolve) => call === 'drawPdfPage' && setTimeout(resolve, 100_000, { image: '' })),
} as unknown as ParserPage;
const withParser: WithParser = async ({ signal }, work) =>
  Promise.race([
    work(parser),
    new Promise<never>((_, reject) => signal.addEventListener('abort', () => reject(signal.reason))),
  ]);

test('a lecture that is drawn slowly has time as long as pictures come', async () => {
  const withPage = reusingPages(withParser);
  const drawn = vi.fn();
  const lecture = withPage({ signal: new AbortController().signal }, async ({ call }) => {
    for (let page = 1; page <= 5; page++) drawn((await call('drawPdfPage', { page })).image);
    await call('readPdfText', { maxLength: 1 });
  });
  const outcome = lecture.catch((error) => error);
  await vi.advanceTimersByTimeAsync(679_000);
  expect(drawn).toHaveBeenCalledTimes(5);
  await vi.advanceTimersByTimeAsync(1000);
  expect(await outcome).toBeInstanceOf(HiddenPageTimeout);
});
