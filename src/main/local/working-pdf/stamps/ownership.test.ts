import { expect, test } from 'vitest';
import { nameOf, ownStamp } from './ownership.ts';

const document = '5a9147e8-d92a-4c2a-a731-59647ed0215e';
const box = '62adb4b6-f08b-4ca6-b0f8-d3da33f38912';

test.each([
  ['page-1-ink', '2\xeb\r\xe2\n'],
  ['page-12-ink', '-ink'],
  [box, '3f-\x13 \xa8'],
  [box, ' copy'],
  ['note-1', ''],
  ['any:other\nid', ''],
])('the stamp %j is known with %j behind its name, also from an earlier version', (id, rubbish) => {
  const saves = { document, last: 3, unknown: [], hasNameless: true };
  const stamp = { document, save: 2, page: 7, id };
  expect(ownStamp(nameOf(stamp) + rubbish, saves)).toEqual(stamp);
  expect(ownStamp(`mivex:${id}${rubbish}`, saves)).toMatchObject({ save: 0, id });
});
