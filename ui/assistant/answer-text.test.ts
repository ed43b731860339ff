import { expect, test } from 'vitest';
import { groupSources, isPageOnly, parseFileListAnswer, stripCitationMarkers } from './answer-text.ts';
import { conversationGroup } from './conversation-groups.ts';

test.each([
  ['It sorts [1]. It is stable [1][2].', 2, 'It sorts. It is stable.'],
  ['Start with [5, 2, 4], or [1, 2], or [7] [1]', 2, 'Start with [5, 2, 4], or [1, 2], or [7]'],
  ['See [1](https://a.example) and [Page 2](slide:2)', 2, 'See [1](https://a.example) and [Page 2](slide:2)'],
  ['`a[1]` $x[1]$ \\(y[1]\\) $$z[1]$$ [1]', 1, '`a[1]` $x[1]$ \\(y[1]\\) $$z[1]$$'],
  [
    'https://a.example/b [1]에서, https://a.example/c [1].',
    1,
    'https://a.example/b 에서, https://a.example/c.',
  ],
  [
    '**https://a.example/b [1]**, [a](https://a.example/c) [1]에서',
    1,
    '**https://a.example/b**, [a](https://a.example/c)에서',
  ],
  ['A [2]catenane [1]', 2, 'A [2]catenane'],
  ['It costs $5 [1] or $10 [1]', 1, 'It costs $5 or $10'],
  ['Half written [1, 2] [3–5]\n```\nb[1]', undefined, 'Half written\n```\nb[1]'],
])('markers leave %j, and nothing else does', (written, citations, shown) => {
  expect(stripCitationMarkers(written, citations)).toBe(shown);
});

const cited = (sourceId: string, page?: number) => ({ sourceId, title: sourceId.slice(-1), page });
const answer = (text: string, ...citations: ReturnType<typeof cited>[]) => ({
  text,
  citations,
  lastSyncedAt: null,
});

test('only the host’s own list of files is shown as one', () => {
  const files = [cited('document:a'), cited('local:b')];
  expect(parseFileListAnswer(answer('파일 9개\n\n- a [1]\n- b [2]\n…', ...files))).toEqual({
    heading: '파일 9개',
    sources: files,
    truncated: true,
  });
  const reworded = { ...answer('Found these:\n- a', ...files), foundFiles: 2 };
  expect(parseFileListAnswer(reworded)).toEqual({
    heading: 'Found these:',
    sources: files,
    truncated: false,
  });
  const numbered = { ...cited('document:a'), title: 'a [2]' };
  for (const line of ['- a  2  [1]', '- a [2] [1]'])
    expect(parseFileListAnswer(answer(`1 file\n${line}`, numbered))).toMatchObject({ sources: [numbered] });
  for (const other of [
    answer('2 files\n- a [1]\n- b [2]\nRead b first.', ...files),
    answer('2 files\n- b [2]\n- a [1]', ...files),
    answer('1 file\n- c [1]', cited('announcement:c')),
  ]) {
    expect(parseFileListAnswer(other)).toBeUndefined();
  }
});

test('every cited page has a button, in the text or among the sources', () => {
  const pages = [cited('document:a', 4), cited('document:a', 2), cited('document:a', 4)];
  expect(groupSources(pages)).toEqual([{ source: { sourceId: 'document:a', title: 'a' }, pages: [4, 2] }]);
  const both = '[Page 4](slide:4) [Page 2](slide:2)';
  expect(isPageOnly(answer(both, ...pages), 'a')).toBe(true);
  expect(isPageOnly(answer('[Page 4](slide:4)', ...pages), 'a')).toBe(false);
  expect(isPageOnly(answer(both, ...pages, cited('document:b', 2)), 'a')).toBe(false);
});

test.each([
  [new Date(2026, 2, 1, 0, 0), 'today'],
  [new Date(2026, 1, 28, 23, 59), 'yesterday'],
  [new Date(2026, 1, 27, 23, 59), 'earlier'],
  [new Date(Number.NaN), 'earlier'],
])('a conversation of %s stands under %s', (updatedAt, group) => {
  const now = new Date(2026, 2, 1, 9);
  expect(conversationGroup({ updatedAt: updatedAt.toJSON() ?? 'never' }, now)).toBe(group);
});
