import { expect, test } from 'vitest';
import * as z from 'zod';
import { StructuredOutputError } from '#contracts/model-failures';
import { parseStructuredOutput, partialJsonString, structuredJsonHeader } from './json-text.ts';
import { type JsonSchema, restoreOptionalNulls, strictOutputSchema } from './strict-schema.ts';

const { parse } = z.object({ a: z.string() });
const sourceOf = (schema: z.ZodType) => z.toJSONSchema(schema, { io: 'input' }) as JsonSchema;

test.each([
  '\ufeff {"a":"}\\"["}\n',
  '```json\n{"a":"}\\"["}\n```',
  'Here it is: {"a":"}\\"["} and, to be "safe, again: { "a": "}\\"[" }',
])('one value is found in %j', (answer) => {
  expect(parseStructuredOutput(answer, parse)).toEqual({ a: '}"[' });
});

test.each(['{"a":"1"} {"a":"2"}', 'See [below]: {"a":"1"}', '{"a":"1"} {"a":', '{"a":1}', 'Sorry.'])(
  '%j is unusable',
  (answer) => expect(() => parseStructuredOutput(answer, parse)).toThrow(StructuredOutputError),
);

test.each([
  ['{"te', ''],
  ['{"text": "one\\ntwo', 'one\ntwo'],
  ['{"text":"\\"\\ud55c\\u', '"한'],
  ['{"text":"a\\ud83c', 'a'],
  ['{"text":"a\\', 'a'],
  ['{"text":"a\\qb', 'a'],
  ['{"plan":{"text":"inner"},"kind":"text","text" :"outer","more":"x"}', 'outer'],
  ['{"text":null,"more":"x"', ''],
  ['{} {"text":"later"}', ''],
])('the preview of %j is %j', (json, preview) => {
  expect(partialJsonString(json, 'text')).toBe(preview);
});

test('the header is known as soon as the answer begins', () => {
  expect(structuredJsonHeader('{"plan":["answer"],"ans', 'answer')).toBeUndefined();
  expect(structuredJsonHeader('{"plan":["answer"] ,\n"answer":"So', 'answer')).toEqual({ plan: ['answer'] });
});

const segment = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('code'), display: z.boolean().nullish() }),
  z.object({ kind: z.literal('math'), display: z.boolean().optional() }),
]);
const card = z
  .object({
    front: z.array(segment).min(1).describe('The question'),
    hint: z.string().nullish(),
    box: z.int().default(1),
    get next() {
      return card.optional();
    },
  })
  .meta({ id: 'card' });

test('the strict form requires every member, and lets the optional ones be null', () => {
  const nullable = (schema: object) => ({ anyOf: [schema, { type: 'null' }] });
  const wire = strictOutputSchema(sourceOf(z.object({ cards: z.array(card) })));
  expect(wire).toMatchObject({
    $defs: {
      card: {
        required: ['front', 'hint', 'box', 'next'],
        additionalProperties: false,
        properties: {
          front: {
            description: 'The question',
            minItems: 1,
            items: { anyOf: [{}, { properties: { display: nullable({ type: 'boolean' }) } }] },
          },
          box: { type: 'integer' },
          next: nullable({ $ref: '#/$defs/card' }),
        },
      },
    },
  });
  expect(JSON.stringify(wire)).not.toMatch(/oneOf|default|\$schema|"anyOf":\[\{"anyOf"/);
  expect(() => strictOutputSchema(sourceOf(z.record(z.string(), z.string())))).toThrow('open-ended object');
});

test('forced nulls are undone at every depth, and meant ones stay', () => {
  const front = ['code', 'math'].map((kind) => ({ kind, display: null }));
  const written = { front, hint: null, box: 2, next: { front: [], box: null, next: null, extra: null } };
  expect(restoreOptionalNulls(written, sourceOf(card))).toStrictEqual({
    front: [{ kind: 'code', display: null }, { kind: 'math' }],
    hint: null,
    box: 2,
    next: { front: [], extra: null },
  });
});
