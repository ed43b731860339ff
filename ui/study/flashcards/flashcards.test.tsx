import { expect, test, vi } from 'vitest';
import { type Flashcard, flashcardStore } from '../../data/flashcards.ts';
import { parseSourceSlide } from './CardEditorDialog.tsx';
import { groupCardsIntoDecks } from './decks.ts';
import { ankiFieldHtml, buildAnkiExport, buildCsvExport, flashcardsExportFileName } from './export.ts';
import { leitnerSchedule } from './schedule.ts';
import { answer, startSession, withCards } from './session.ts';

const now = new Date('2026-10-01T00:00:00Z');
const card = (changes: Partial<Flashcard>): Flashcard => ({
  ...{ id: 'card', deckId: 'deck', deckTitle: 'Deck', position: 0, starred: false, createdAt: '2026-09-01' },
  ...{ front: 'Front', back: 'Back', hint: null, topic: null, sourcePage: null },
  ...{ box: 1, dueAt: now.toISOString(), reviews: 0, lapses: 0 },
  ...changes,
});

test.each([
  [3, 'dont_know', { box: 1, dueAt: '2026-10-01T00:10:00.000Z', lapses: 1 }],
  [1, 'dont_know', { box: 1, dueAt: '2026-10-01T00:10:00.000Z', lapses: 0 }],
  [1, 'know', { box: 2, dueAt: '2026-10-02T00:00:00.000Z', lapses: 0 }],
  [5, 'know', { box: 5, dueAt: '2026-10-22T00:00:00.000Z', lapses: 0 }],
] as const)('a card in box %i, rated %s, gets %j', (box, rating, schedule) => {
  expect(leitnerSchedule(card({ box }), rating, now)).toEqual({ ...schedule, reviews: 1 });
});

test('decks stand newest first, with their cards in order and what is due and mastered', () => {
  const cards = [
    card({ id: 'c', position: 2, box: 5, dueAt: '2026-10-20' }),
    card({ id: 'a', position: 0, box: 5, dueAt: 'never' }),
    card({ id: 'b', position: 1 }),
    card({ deckId: 'newer', deckTitle: 'Later', createdAt: '2026-09-02' }),
  ];
  expect(groupCardsIntoDecks(cards, now)).toMatchObject([
    { title: 'Later' },
    { cards: [{ id: 'a' }, { id: 'b' }, { id: 'c' }], dueCount: 1, masteredPercent: 67 },
  ]);
});

test('deleting a card that came back skips none of the other missed cards', () => {
  const ratings = ['dont_know', 'dont_know', 'know'] as const;
  const session = withCards(ratings.reduce(answer, startSession(['a', 'b', 'c'])), ['b', 'c', 'added']);
  expect(session.queue.slice(session.index)).toEqual(['b', 'added']);
});

test('a deleted card that comes back is where it was, and shown', () => {
  const all = ['a', 'b', 'c', 'd'];
  const deleted = withCards(answer(startSession(all), 'know'), ['a', 'c', 'd']);
  const goneOn = answer(deleted, 'dont_know');
  expect(goneOn.queue[goneOn.index]).toBe('d');
  const back = withCards(goneOn, all);
  expect([back.queue, back.index]).toEqual([['a', 'b', 'c', 'd', 'c'], 1]);
});

test('a deck that was written anew begins with no card reviewed', () => {
  const session = answer(answer(startSession(['a', 'b']), 'know'), 'dont_know');
  expect(withCards(session, ['c', 'd'])).toEqual(startSession(['c', 'd']));
});

test.each([
  ['Area is $\\pi r^2$ and **big**', 'Area is \\(\\pi r^2\\) and <strong>big</strong>'],
  ['$$\na < b\n$$\r\nor "c"\rd\te', '\\[a &lt; b\\]<br>or &quot;c&quot;<br>d e'],
  ['$5 or $10, if $x$', '$5 or $10, if \\(x\\)'],
  [
    '`a**2 + b**2` is **`x`**\n```\nif x:\n  y\n```',
    '`a**2 + b**2` is <strong>`x`</strong><br>```<br>if x:<br>&nbsp;&nbsp;y<br>```',
  ],
  ['#include, `$a$` and ``$`$``', '&#35;include, `$a$` and ``$`$``'],
  [
    '\\(x = \\href{https://e.x/?n=a}{Open}\\), $\\url{https://e.x}$',
    '\\(x = {Open}\\), \\(\\text{https://e.x}\\)',
  ],
  [
    '`\\(\\href{https://e.x}{a}\\)` $\\hr\\href{}ef{https://e.x}{a}$ $\\\\\\href{https://e.x}{a}$',
    '`\\(\\&#8288;href{https://e.x}{a}\\)` \\(\\&#8288;href{https://e.x}{a}\\) \\(\\\\\\&#8288;href{https://e.x}{a}\\)',
  ],
  [
    '[sound:https://e.x/a] [latex]a[/latex] [Sound](a) $\\style{background:url(https://e.x)}{a}$',
    '[&#8288;sound:https://e.x/a] [&#8288;latex]a[&#8288;/latex] [Sound](a) \\(\\&#8288;style{background:url(https://e.x)}{a}\\)',
  ],
])('for Anki, %j becomes %j', (text, field) => {
  expect(ankiFieldHtml(text)).toBe(field);
});

test('the files keep one card to a row, and no cell that a spreadsheet would run', () => {
  const cards = [
    card({ front: '=1+1', back: '-3.5', hint: '@a "b"', topic: 'Graph theory', sourcePage: 12 }),
    card({}),
  ];
  expect(buildAnkiExport('Key\t\nconcepts', cards).split('\n').slice(2)).toEqual([
    '#deck:Mivex::Key concepts',
    '#columns:Front\tBack\tHint\tTags',
    '#tags column:4',
    '=1+1\t-3.5\t@a &quot;b&quot;\tmivex Graph-theory slide-12',
    'Front\tBack\t\tmivex',
    '',
  ]);
  expect(buildCsvExport(cards).split('\n').slice(1)).toEqual([
    `"'=1+1","-3.5","'@a ""b""","Graph theory","12"`,
    '"Front","Back","","",""',
    '',
  ]);
  expect(flashcardsExportFileName('Lecture 3: Graphs-Key', 'csv')).toBe(
    'Lecture 3- Graphs-Key-flashcards.csv',
  );
  expect(flashcardsExportFileName('  ', 'txt')).toBe('lecture-flashcards.txt');
});

test('the backslashes that earlier versions put into addresses reach neither the editor nor a file, unlike those of code', async () => {
  const front = 'Open http:\\/\\/localhost:3000 or www\\.lab.example, or ask kim\\@lab.example';
  const back = 'In `"http:\\/\\/a.example"` and \\d+\\.\\d, they stay';
  vi.stubGlobal('mivexLocal', { query: async () => ({ data: [{ front, back, hint: null }], error: null }) });
  const [stored] = await flashcardStore.listFlashcards('document');
  expect(stored).toMatchObject({
    front: 'Open http://localhost:3000 or www.lab.example, or ask kim@lab.example',
    back,
  });
});

test('a source slide is a page of the lecture, or nothing', () => {
  const pages = [' ', '1', '12', '0', '1.5', 'one', '13'].map((text) => parseSourceSlide(text, 12));
  expect(pages).toEqual([null, 1, 12, undefined, undefined, undefined, undefined]);
});
