import { expect, test } from 'vitest';
import { announcementPreview, linkifyHttps, paragraphsOf } from './text-runs.ts';

test.each([
  ['(see https://a.example/x_(1)).', ['https://a.example/x_(1)']],
  ['https://a.example/1, https://a.example/2;', ['https://a.example/1', 'https://a.example/2']],
  ['신청(https://a.example/1)은 https://a.example/2에서', ['https://a.example/1', 'https://a.example/2']],
  ['https://a.example/자료/1주차.pdf', ['https://a.example/%EC%9E%90%EB%A3%8C/1%EC%A3%BC%EC%B0%A8.pdf']],
  ['HTTPS://A.EXAMPLE', ['https://a.example/']],
  ['https://me:secret@a.example http://a.example javascript:alert(1)', []],
])('%s links to %j and loses no letter', (text, links) => {
  const runs = linkifyHttps(text);
  expect(runs.flatMap(({ href }) => href ?? [])).toEqual(links);
  expect(runs.map((run) => run.text).join('')).toBe(text);
});

test('empty lines part paragraphs, and a preview is one line of at most 320 characters', () => {
  expect(paragraphsOf('one\r\n\r\ntwo\nlines\n \t\nthree\n')).toEqual(['one', 'two\nlines', 'three']);
  expect(announcementPreview(`a \n\t${'b'.repeat(318)}`)).toBe(`a ${'b'.repeat(318)}`);
  expect(announcementPreview('b'.repeat(321))).toBe(`${'b'.repeat(320)}…`);
});
