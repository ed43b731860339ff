import { expect, test } from 'vitest';
import { type RichSegment, renderSegment, splitField } from './rich-content.ts';

test.each([
  ['a $x$ b', ['q:part:0', null, 'q:part:1']],
  ['`a` \\(b\\) costs \\$5 or \\$6', [null, null, null, 'q:part:0']],
  ['see\n```\nnever $closed', ['q:part:0', null]],
  ['``a`b`` means `` ` ``', [null, 'q:part:0', null]],
])('of %j only the prose may be classified again', (text, ids) => {
  const parts = splitField({ id: 'q', text });
  expect(parts.map(({ candidateId }) => candidateId)).toEqual(ids);
  expect(parts.map(({ content }) => content).join('')).toBe(text);
});

test.each<[RichSegment, string]>([
  [{ kind: 'math', content: 'x', display: true }, '\n$$\nx\n$$\n'],
  [{ kind: 'code', content: '`a' }, '`` `a ``'],
  [{ kind: 'code', content: 'a\n```', language: 'c++' }, '\n````c++\na\n```\n````\n'],
  [{ kind: 'code', content: 'a', display: true, language: 'c sharp' }, '\n```text\na\n```\n'],
])('%j is written as Markdown', (segment, markup) => expect(renderSegment(segment)).toBe(markup));
