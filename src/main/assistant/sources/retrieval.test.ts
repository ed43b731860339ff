import { expect, test } from 'vitest';
import {
  type AssistantSource,
  markedPages,
  retrieve,
  searchMaterials,
  selectDocumentPages,
} from './index.ts';

function source(title: string, pages: string[], more: Partial<AssistantSource> = {}): AssistantSource {
  const pageTexts = pages.map((text, index) => ({ page: index + 1, text }));
  const record = { id: title, courseId: '', url: '', updatedAt: '2026-01-01', dueAt: null, available: true };
  return { ...record, kind: 'file', title, pageTexts, text: markedPages(pageTexts), ...more };
}

const ranked = (question: string, ...sources: AssistantSource[]) =>
  retrieve(question, sources).map(({ source, page }) => `${source.title} ${page}`);

test('a rare word outweighs a common one, also with a particle behind it', () => {
  const lecture = source('A', ['정렬 개요', '정렬 비용', '해시는 빠르다', 'HEAPS']);
  expect(ranked('해시 정렬', lecture)).toEqual(['A 3', 'A 1', 'A 2', 'A 4']);
  expect(ranked('What are heaps?', lecture)[0]).toBe('A 4');
});

test.each([
  ['핵 설명해 줘', '핵심 정리', '원자의 핵은 작다'],
  ['힘이 뭐야?', '힘들다', '힘은 가속도에 비례한다'],
  ['기댓값이 뭐야?', '분산', '기댓값은 평균이다'],
  ['열과 일의 차이', '열심히', '일은 힘이 한 것이다'],
  ['What are deadlocks?', 'Threads', 'A deadlock is a cycle'],
  ['How many channels has a T-3 line?', 'A rate of T-30', 'Rates of T-1 and T-3'],
  ['IP가 뭐야?', 'Multiple descriptions', 'The IP of a host'],
  ['convolution을 설명해 줘', 'Sampling', 'Convolution flips a signal'],
  ['스레드들의 차이', '스택', '스레드는 자원을 나눈다'],
  ['교착상태라는 게 뭐야?', '상태도', '교착 상태의 네 조건'],
  ['해시테이블을 비교해줘', '해시', '해시 테이블과 트리'],
  ['로그가 뭐야?', '으로 그 값을', '로그는 지수의 역이다'],
  ['Var(X)를 구해줘', 'Mean', '𝑉𝑎𝑟(𝑋) = 2'],
  ['엔트로피'.normalize('NFD'), '에너지', '엔트로피'],
  ['엔트로피', '에너지', '엔트로피'.normalize('NFD')],
])('%s finds its word, whatever particle either has', (question, other, page) => {
  expect(ranked(question, source('A', [other, page]))[0]).toBe('A 2');
});

test('a word that could end in a particle counts once', () => {
  const pages = ['정의', '정의', '정의', '엔트로피'];
  expect(ranked('엔트로피 정의', source('A', pages))[0]).toBe('A 4');
});

test('words that overlap in the text all count', () => {
  expect(retrieve('par paragraph graph', [source('A', ['Paragraph'])])[0]?.score).toBeCloseTo(
    3 * Math.log(2),
  );
});

test('without a word to go by, notices come first and then the newer sources', () => {
  const notice = source('Notice', [], { kind: 'announcement', text: 'Hello' });
  const gone = source('Gone', ['a'], { available: false });
  const newer = source('Newer', ['a'], { updatedAt: '2026-02-01' });
  expect(ranked('What is it?', source('Older', ['a']), gone, newer, notice)).toEqual([
    'Notice undefined',
    'Newer 1',
    'Older 1',
  ]);
});

test.each([
  ['lecture 03 or lecture 13?', ['Lecture-3 Graphs 1']],
  ['4강 요약', ['제4강 스레드 1']],
  ['chapter 2', ['Ch.02 Sets 1']],
  ['lecture 12', [expect.anything(), expect.anything(), expect.anything(), expect.anything()]],
])('the first number of a lecture in %j narrows the search, if a title has it', (question, found) => {
  const titles = ['Lecture 13', 'Lecture-3 Graphs', '제4강 스레드', 'Ch.02 Sets'];
  expect(ranked(question, ...titles.map((title) => source(title, ['a'])))).toEqual(found);
});

test('a long page is cut into pieces, and 35 of them are returned at most', () => {
  expect(retrieve('', [source('A', ['x'.repeat(4000)])]).map(({ excerpt }) => excerpt.length)).toEqual([
    1800, 1800, 400,
  ]);
  expect(retrieve('', [source('A', ['x'.repeat(100_000)])])).toHaveLength(35);
});

const lecture = source(
  'A',
  Array.from({ length: 40 }, (_, index) => (index === 6 ? 'Heaps' : 'Other')),
);

test('a focused question keeps the pages around its hits, a broad one everything', () => {
  const sources = [source('B', ['Other']), lecture];
  expect(searchMaterials('Explain heaps', sources).map(({ text }) => text)).toEqual([
    '[Page 6]\nOther\n[Page 7]\nHeaps\n[Page 8]\nOther',
  ]);
  expect(searchMaterials('Summarize heaps', sources)).toBe(sources);
  expect(searchMaterials('Explain tries', sources)).toBe(sources);
});

test('the file with the best hits comes first, since only two are looked at page by page', () => {
  const files = [source('A', ['Heaps']), source('B', ['Heaps']), source('C', ['Heaps by sifting'])];
  expect(searchMaterials('Show me how heaps do sifting', files)[0]?.title).toBe('C');
});

test('the best hits bring their pages, wherever in the file they are', () => {
  const textAt = (index: number) => (index === 50 ? 'Heaps by sifting' : index % 10 ? 'Other' : 'Heaps');
  const best = source(
    'A',
    Array.from({ length: 60 }, (_, index) => textAt(index)),
  );
  expect(selectDocumentPages(best, 60, 'How does sifting order heaps?')).toEqual(
    expect.arrayContaining([1, 11, 21, 31, 41, 51]),
  );
});

test.each([
  ['explain pages 3-5 and 9', [3, 4, 5, 9]],
  ['slide 2, 1 – 2, 그리고 5 쪽', [1, 2, 5]],
  ['from page 12 to page 14', [12, 13, 14]],
  ['pp. 12 through 14 & 20', [12, 13, 14, 20]],
  ['12쪽~14쪽', [12, 13, 14]],
  ['12쪽부터 14쪽까지', [12, 13, 14]],
  ['12, 13, 14쪽 비교', [12, 13, 14]],
  ['슬라이드 12-14', [12, 13, 14]],
  ['12p와 14p', [12, 14]],
  ['12페이지에서 2번 문제', [12]],
  ['3쪽 분량으로 써 줘', 40],
  ['마지막 12페이지는?', 40],
  ['heaps on the homepage 2', [5, 6, 7, 8, 9]],
  ['heaps 제출 방법', 40],
  ['tries', 40],
  ['pages 1-31', 31],
  ['slides 2–33', 'up to 31 pages'],
  ['pages 9-3', 'up to 31 pages'],
  ['41페이지', 'outside this PDF, which has 40 pages'],
  [`page ${'1'.repeat(40)}x`, 'outside this PDF'],
])('the pages for %j', (question, expected) => {
  const choose = () => selectDocumentPages(lecture, 40, question);
  if (typeof expected === 'string') expect(choose).toThrow(expected);
  else if (typeof expected === 'number') expect(choose()).toHaveLength(expected);
  else expect(choose()).toEqual(expected);
});
