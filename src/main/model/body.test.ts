import { randomBytes } from 'node:crypto';
import { expect, test } from 'vitest';
import { DataUrl, jsonBody } from './body.ts';

test('a large body is the JSON that it stands for, and other work goes on while it is written', async () => {
  const pdf = randomBytes(2 ** 21).subarray(5);
  const plain = {
    text: '"푸리에"\n',
    none: null,
    absent: undefined,
    empty: [],
    nested: [{ strict: true }, 0],
  };
  let ranMeanwhile = false;
  setImmediate(() => {
    ranMeanwhile = true;
  });
  const body = await jsonBody({ ...plain, file: new DataUrl('application/pdf', pdf) });
  expect(ranMeanwhile).toBe(true);
  const file = `data:application/pdf;base64,${pdf.toString('base64')}`;
  expect((await new Response(body).text()) === JSON.stringify({ ...plain, file })).toBe(true);
});
