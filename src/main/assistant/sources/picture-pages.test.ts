import { expect, test } from 'vitest';
import { picturePages } from './index.ts';

const footer =
  'Dr. Ida Feld | Faculty of Engineering, Dept. of Computing, Tarvel University | Networks, autumn 2026 |';
const said = [
  'A packet carries the addresses of its sender and its receiver, and a number by which lost ones are noticed and sent again.',
  'Routers know only the next hop. They learn it from their neighbours, who tell each other how far away every network lies.',
  '혼잡 제어는 망이 감당할 수 있는 만큼만 보내는 방법이다. 손실이 생기면 보내는 양을 절반으로 줄이고, 그 뒤에는 다시 조금씩 늘린다.',
  'A name is looked up at the root first, then at the server of its country, and at last at the one that knows the machine itself.',
];

test.each<[string, string[], number[]]>([
  ['a title and a table as a picture', [...said, 'Ports in use'], [5]],
  [
    'the same above a footer',
    [...said, 'Ports in use'].map((text, at) => `${text} ${footer} ${at + 1}`),
    [5],
  ],
  ['a header on scanned pages', ['', '', '', ''].map((_, at) => `${at + 1} ${footer}`), [2, 3, 4]],
  ['a first page of two words, and a blank one', ['Networks 2026', said[0] ?? '', ''], [3]],
  ['formulas without letters', [...said, `${said[0]} \ufffd = \ufffd + \ufffd`], [5]],
])('pages that say most in their picture, with %s', (_, texts, pictures) => {
  expect(picturePages({ pageTexts: texts.map((text, at) => ({ page: at + 1, text })) })).toEqual(pictures);
});
