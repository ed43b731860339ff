import { expect, test } from 'vitest';
import { followedUrl } from './urls.ts';

test.each([
  ['https://lab.example/a?b=c', 'https://lab.example/a?b=c'],
  ['http://lab.example/', 'http://lab.example/'],
  ['mailto:kim@lab.example?attach=/etc/passwd&body=a', 'mailto:kim@lab.example'],
  ['https://kim:secret@lab.example/', undefined],
  ['file:///etc/passwd', undefined],
  ['smb://lab.example/a', undefined],
  ['kim', undefined],
])('%s opens %s', (link, opened) => {
  expect(followedUrl(link)).toBe(opened);
});
