import { expect, test } from 'vitest';
import { buildStudyNotesInventory, citedEvidence, keptEvidence, withEvidence } from './evidence.ts';
import { normalizeNotesInput } from './request.ts';
import { applyStudyNotesReview } from './review.ts';
import { sanitizeNotesMarkdown, withoutFence } from './sanitize.ts';
import { notesPageSection } from './sections.ts';
import { parseNotes } from './tree.ts';

const link = (page: number | string, title = '') => `[slide ${page}](slide:${page}${title && ` "${title}"`})`;
const sections = (...pages: number[]) =>
  pages.map((page) => `### T ${link(page)}\n\nText ${page}`).join('\n\n');

test.each([
  ['### Heaps (2 of 3)  [Slide 4]\n#### Heaps (2/3)', `### Heaps ${link(4)}\n#### Heaps (2/3)`],
  ['### Odds (1/2) of it (cont.)\n### (2/3)', '### Odds (1/2) of it\n### (2/3)'],
  [
    '\\( a \\), \\[ b \\\\[4pt] c \\], `\\(d\\)`, [x](slide: 2)',
    '$a$, $$b \\\\[4pt] c$$, `\\(d\\)`, [x](slide:2)',
  ],
  [
    'a\n**End of the PDF.** 12\nEnd of document 이벤트는\n`x` end of notes',
    'a\nEnd of document 이벤트는\n`x` end of notes',
  ],
  ['<details>\na\n<details>\nb\n### C', '<details>\na\n</details>\n\n<details>\nb\n</details>\n\n### C'],
  ['<details>\na', '<details>\na\n\n</details>'],
])('%j is mended', (written, mended) => expect(sanitizeNotesMarkdown(written)).toBe(mended));

test.each([
  '$$a \\\\[4pt] b$$ and \\[ c\n\nd \\]',
  'Between \\( \\) or \\[ \\]',
  '<details>\n\n```py\n# a comment\n### b (2/3)\nEnd of notes\n  ```\n\n</details>',
  'Use `<details>`:\n\n~~~html\n<details>\n~~~\n\n### Next',
  'The last token is one of:\n- `END OF DOCUMENT`',
])('%j stays as it is', (written) => expect(sanitizeNotesMarkdown(written)).toBe(written));

test('the excerpts of a page are spread over its text, without page numbers and ornaments', () => {
  const excerptsOf = (text: string, pageCount = 1) =>
    buildStudyNotesInventory(pageCount, [{ page: 1, text }], [])[0]?.excerpts;
  expect(excerptsOf('𝑥'.repeat(400))?.map((excerpt) => [...excerpt].length)).toEqual([150, 150, 100]);
  expect(excerptsOf('12\r\n—\nLecture 3')).toEqual(['Lecture 3']);
  expect(excerptsOf([...'abcdefg'].join('\n'), 50)).toEqual([...'aceg']);
});

const inventory = [{ page: 1, annotated: false, excerpts: ['a "b" &lt;', 'P(A|B)\u0002 in $HOME `[*~]`'] }];
const quoted = (body: string) =>
  withEvidence(parseNotes(`${sections(1)} ${body}`), 1, citedEvidence(inventory));

test.each([
  ['text:1, 7', '“a \\"b\\" &amp;lt;”'],
  ['text:2', '“P(A&#124;B) in &#36;HOME &#96;&#91;&#42;&#126;&#93;&#96;”'],
  ['text:7', ''],
  ['visual: the plot', 'the plot'],
  ['visual:my plot', ''],
])('the locator %j becomes the quotation %j', (locator, quotation) => {
  expect(quoted(`${link(1, locator)}.`)).toBe(`${sections(1)} ${link(1, quotation)}.`);
});

test.each([link(2), link('01'), '<slide:1>'])('%s discards the notes', (wrong) => {
  expect(() => quoted(`${wrong} ${link(1)}`)).toThrow('missing valid source evidence');
});

test.each([
  ['“Heaps are low”', true],
  ['“Heaps are low - always”', true],
  ['“Heaps are high”', false],
  ['text:1', false],
  ['“From \\"before\\"”', true],
])('in an update the evidence %s stays: %s', (title, stays) => {
  const notes = link(1, '“From \\"before\\"”');
  const pageTexts = [{ page: 1, text: 'All heaps\nare low – always.' }];
  const evidence = keptEvidence({ notes, pageTexts, pageCount: 1, sections: [] });
  const section = `${sections(1)} ${link(1, title)}`;
  expect(withEvidence(parseNotes(section), 1, evidence)).toBe(stays ? section : `${sections(1)} ${link(1)}`);
});

test('a fence around the whole answer is taken off, and a link that would show as text is mended', () => {
  const notes = `# Summary\n\n\`\`\`py\nx\n\`\`\`\n\n${sections(1)}`;
  const wrapped = `\`\`\`markdown\n${notes}\n\`\`\`\n`;
  expect(withoutFence(wrapped)).toBe(notes);
  expect(withoutFence(`Here are your notes.\n\n${wrapped}\nAsk me for more!`)).toBe(notes);
  expect(withoutFence(`\`\`\`\nx\n\`\`\`\n\n${notes}`)).toContain('```\nx');
  expect(sanitizeNotesMarkdown('[slide 1](slide:1 “a "b" c”) and [slide 2](slide:2, "d (e)").')).toBe(
    '[slide 1](slide:1 "a \\"b\\" c") and [slide 2](slide:2 "d (e)").',
  );
});

test.each([
  [sections(1, 2, 4), true],
  [`${sections(1)}\n\n- Code:\n  \`\`\`\n  ${sections(1).replaceAll('\n', '\n  ')}\n    \`\`\``, true],
  [sections(1, 3, 2), false],
  [sections(1, 1, 2), false],
  [`${sections(1)}\n\n\`\`\`\`\nx\n\`\`\``, false],
])('the structure of %j is sound: %s', (notes, isSound) => {
  const check = () => applyStudyNotesReview(parseNotes(notes));
  if (isSound) expect(check).not.toThrow();
  else expect(check).toThrow('out of order');
});

test.each(['[Slide 3](slide:3)', '[슬라이드 3](slide:3)', link(3, 'text:1')])(
  '%s makes a section that of page 3',
  (written) => {
    const notes = `${sections(1)}\n\n### 힙 ${written}\n\nHeaps`;
    expect(notesPageSection(notes, 3)?.markdown).toContain('Heaps');
  },
);

test('a review may put pages right, but neither change the structure nor guess where it applies', () => {
  const review = (original: string, replacement: string) =>
    applyStudyNotesReview(parseNotes(sections(1, 3)), [{ original, replacement }], 2).markdown;
  expect(review(link(3), link(2))).toContain(`### T ${link(2)}`);
  expect(() => review(link(3), `${link(2)}\n\n## More`)).toThrow();
  expect(() => review('Text', 'Words')).toThrow();
});

test.each([
  [{ imagePaths: [] }, 'needs a matching page number'],
  [{ imagePaths: Array(111).fill('') }, 'Too many pages'],
  [{ imagePaths: ['/page-3.jpg', '/page-2.jpg'], annotationPages: [3, 2] }, 'ascending'],
  [{ imagePaths: ['/page-2.jpg', '/page-2.jpg'], annotationPages: [2, 2] }, 'unique valid'],
  [{ imagePaths: ['/page-111.jpg'], annotationPages: [111] }, 'unique valid'],
  [{ imagePaths: ['/page-3.jpg'], annotationPages: [4] }, 'must match'],
])('request %# is refused', (fields, reason) => {
  expect(() => normalizeNotesInput({ documentId: 'd', ...fields })).toThrow(reason);
});

test('a request is brought within its limits', () => {
  const request = normalizeNotesInput({
    documentId: 'd',
    imagePaths: ['/page-1.jpg'],
    typedNotes: [
      null,
      { text: ' ' },
      { slide: 'x', text: 'a\n b' },
      ...Array(250).fill({ text: 'c'.repeat(2500) }),
    ],
    pageTexts: Array(30).fill({ page: 500, text: 'p'.repeat(13_000) }),
    style: 'summary',
    language: 'fr',
  });
  expect(request).toMatchObject({
    annotationPages: [1],
    typedNoteCount: 198,
    style: 'slide-by-slide',
    language: 'en',
  });
  expect(request.typedNotes.slice(0, 2)).toEqual([
    { slide: 1, text: 'a b' },
    { slide: 1, text: 'c'.repeat(2000) },
  ]);
  expect(request.pageTexts.slice(19).map(({ page, text }) => [page, text.length])).toEqual([
    [110, 12_000],
    [110, 10_000],
  ]);
});
