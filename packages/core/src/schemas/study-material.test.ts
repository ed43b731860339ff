import { expect, test } from 'vitest';
import * as z from 'zod/mini';
import { markdownUrls } from '../markdown-urls.ts';
import { flashcardSetSchema } from './flashcards.ts';
import { mockExamSetSchema, questionGenerationSchema, questionSetSchema } from './question-sets.ts';

const faults = (schema: z.ZodMiniType, value: unknown) =>
  schema.safeParse(value).error?.issues.map(({ path, message }) => `${path.join('.')}: ${message}`) ?? [];

const card = { front: 'Heap', back: 'A tree', topic: 'Trees' };

test.each([
  [
    'a long back with spaces after it',
    undefined,
    [{ ...card, back: `${'a'.repeat(4000)}  `, sourcePage: null }],
    true,
  ],
  ['a back that is too long', undefined, [{ ...card, back: 'a'.repeat(4001) }], false],
  ['a page beyond the lecture', undefined, [{ ...card, sourcePage: 13 }], false],
  ['the number asked for', 2, [card, card], true],
  ['fewer than asked for', 2, [card], false],
  ['more than a deck holds', undefined, Array(41).fill(card), false],
])('flashcards: %s', (_, count, cards, passes) => {
  expect(flashcardSetSchema(count, 12).safeParse({ cards }).success).toBe(passes);
});

const choice = {
  stem: 'Which is stable?',
  type: 'multiple_choice',
  options: ['merge', 'heap', 'quick', 'shell'],
  answer: 'A',
  topic: 'Sorting',
  difficulty: 'easy',
  rationale: 'See [slide 3](slide:3).',
};
const blank = { type: 'fill_blank', options: [] };
const badStem = 'questions.0.stem: Write a nonempty stem with exactly one _____ marker for a fill question';
const badCitation = 'questions.0.rationale: Cite a physical lecture page in 1–12 as [slide N](slide:N)';

test.each([
  [{ options: ['a', 'A', 'b', 'B'] }, []],
  [{ options: ['a', ' a', 'b', 'c'] }, ['questions.0.options: Write distinct nonempty choices']],
  [{ ...blank, stem: 'A _______ sorts.' }, []],
  [{ ...blank, stem: 'A ____ sorts.' }, [badStem]],
  [{ ...blank, stem: '_____ and _____' }, [badStem]],
  [{ rationale: '[a](slide:03)' }, [badCitation]],
  [{ rationale: '[a](slide:3) [b](slide:13)' }, [badCitation]],
  [{ rationale: '[a](slide:3) [b](SLIDE:4)' }, [badCitation]],
  [{ rationale: '`[a](slide:3)` https://example.com' }, [badCitation]],
])('a practice question with %j', (changes, expected) => {
  expect(faults(questionSetSchema(1, 12), { questions: [{ ...choice, ...changes }] })).toEqual(expected);
});

test('a practice set holds the selected types and no others', () => {
  expect(faults(questionSetSchema(1, 12, ['true_false']), { questions: [choice] })).toEqual([
    'questions: Question type was not requested',
    'questions: Selected question type is missing: true_false',
  ]);
});

const unique = 'questions.0.options: Expected unique options';
const noSuchPage = 'questions.0.sourcePage: Question cites a source page that does not exist';

test.each([
  [{}, [5], []],
  [{ options: ['a', 'A', 'b', 'c'] }, [5], [unique]],
  [
    { options: ['a', 'b', 'c'], answer: 'E' },
    [5],
    ['questions.0.options: Expected four options', 'questions.0.answer: Expected answer A-D', unique],
  ],
  [
    { type: 'free_response' },
    [5],
    ['questions.0.options: Expected no options', 'questions.0.type: Question type was not requested'],
  ],
  [{ sourcePage: 6 }, [5], [noSuchPage]],
  [{ sourceNumber: 2 }, [5], [noSuchPage]],
  [{}, [5, 5], ['questions: Lecture source is missing: 2']],
  [{}, [5, 5, 5], []],
])(
  'an exam of two questions, the first with %j, over lectures of %j pages',
  (changes, pageCounts, expected) => {
    const question = { ...choice, sourceNumber: 1, sourcePage: 5, points: 2 };
    const exam = { instructions: 'Answer all.', questions: [{ ...question, ...changes }, question] };
    expect(faults(mockExamSetSchema(2, ['multiple_choice'], pageCounts), exam)).toEqual(expected);
  },
);

test('the model is told the count and the types, and to reason before it answers', () => {
  const format = z.toJSONSchema(questionGenerationSchema(5, ['fill_blank']));
  expect(format.properties?.questions).toMatchObject({
    minItems: 5,
    maxItems: 5,
    items: { properties: { type: { enum: ['fill_blank'] } } },
  });
  expect(JSON.stringify(format)).toMatch(/The verified solution.*The final key/);
});

test('addresses are found in links, images, definitions, text and code, in their order', () => {
  const markdown =
    '[a](slide:1) ![b](b.png) <https://c.example> `HTTP://d.example/x.`\n\n<i title="http://no.example">\n\n[e]: slide:2';
  expect(markdownUrls(markdown)).toEqual([
    'slide:1',
    'b.png',
    'https://c.example',
    'https://c.example',
    'HTTP://d.example/x.',
    'http://no.example', // HTML is shown as text, with a link
    'http://no.example',
    'slide:2',
  ]);
});
