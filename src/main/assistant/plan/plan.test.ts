import { describe, expect, test } from 'vitest';
import type { AssistantTurnRecord } from '#contracts/assistant';
import { generalPlan } from '../../../../test/stand-ins/answers/assistant/plan.ts';
import {
  discoveryHints,
  historicalEdit,
  historicalSources,
  normalizeStandardPlan,
  requestedTools,
  standardPlanSchema,
  uncitedAssistantLimitation,
} from './index.ts';

const read = (changes: object) =>
  standardPlanSchema.safeParse(normalizeStandardPlan({ ...generalPlan(), ...changes }));
const part = (plan: object = {}, dependsOn: number[] = []) => ({
  question: 'Why?',
  dependsOn,
  plan: { ...generalPlan('Because.'), ...plan },
});

describe('the planner’s output', () => {
  test.each<[string, object, object]>([
    ['unused controls', { prior: null, coverage: null, fileQuery: null }, {}],
    ['a blank prior control', { prior: { turnId: '', kind: 'none' }, answer: 'Yes.' }, {}],
    ['a blank coverage', { coverage: { kind: 'none', titles: [] } }, {}],
    ['a question about coverage for a deadline', { intent: 'official', coverage: { kind: 'clarify' } }, {}],
    [
      'the blanks of a named coverage',
      { coverage: { kind: 'named', titles: ['Week 3'], sourceIds: [], printedPage: '', physicalPage: null } },
      { coverage: { kind: 'named', titles: ['Week 3'] } },
    ],
  ])('loses %s', (_, written, kept) => {
    const { prior, coverage, fileQuery } = read(written).data ?? expect.unreachable();
    expect({ prior, coverage, fileQuery }).toEqual(kept);
  });

  test.each<[string, object, string[]]>([
    ['no answer, where tools will find one', { tools: ['read_schedule'], answer: null }, []],
    ['no answer in a part that waits for another', { parts: [part(), part({ answer: null }, [0])] }, []],
    ['no answer and no way to one', { answer: null }, ['answer']],
    [
      'a prior control that means something but names no turn',
      { prior: { turnId: '', kind: 'source', citationNumbers: [2] } },
      ['prior.turnId'],
    ],
    ['a part that depends on itself', { parts: [part({}, [0])] }, ['parts.0.dependsOn']],
    ['the same dependency twice', { parts: [part(), part(), part({}, [0, 0])] }, ['parts.2.dependsOn']],
    ['a refusal that no part carries', { safety: 'decline_harm', parts: [part(), part()] }, ['parts']],
    ['a question back without its words', { intent: 'clarification' }, ['answer']],
    [
      'the same in a part',
      { parts: [part({ intent: 'clarification', answer: ' ' })] },
      ['parts.0.plan.answer'],
    ],
    ['the same when somebody is in danger', { intent: 'clarification', safety: 'immediate_danger' }, []],
    [
      'the same about another course',
      { intent: 'clarification', courseContext: { relation: 'outside_scope', referencedCourseIds: [] } },
      [],
    ],
  ])('with %s is refused at %j', (_, written, paths) => {
    expect(read(written).error?.issues.map(({ path }) => path.join('.')) ?? []).toEqual(paths);
  });

  const named = { kind: 'named', titles: ['Week 3'] };
  test.each<[object, string]>([
    [{ intent: 'personal' }, 'read_courses read_assignments read_schedule'],
    [{ intent: 'official', coverage: { kind: 'exam', exam: 'final' } }, 'search_materials'],
    [{ intent: 'material', tools: ['read_annotations'], coverage: named }, 'read_annotations'],
    [{ intent: 'material', tools: ['read_schedule'] }, 'read_schedule search_materials'],
    [{ intent: 'discovery', evidence: 'file' }, 'find_files'],
    [{ evidence: 'course' }, 'read_assignments read_schedule search_announcements'],
  ])('%j runs %s', (written, tools) => {
    const plan = read(written).data ?? expect.unreachable();
    expect([...requestedTools(plan, false)].join(' ')).toBe(tools);
    expect(requestedTools(plan, true)).toContain('read_pages');
  });
});

test.each([
  ['I can’t send mail [1], but `a[1]` is fine.', 'I can’t send mail , but `a[1]` is fine.'],
  ['See [[record:1]].', 'fallback'],
  ['[1]', 'fallback'],
])('the planner’s limitation %j is shown as %j', (written, shown) => {
  expect(uncitedAssistantLimitation(written, 'fallback').text).toBe(shown);
});

describe('an earlier answer', () => {
  const citations = [
    { sourceId: 'a', title: 'Notice [new]' },
    { sourceId: 'b', title: 'Week 3', page: 4 },
    { sourceId: 'c', title: 'Syllabus' },
  ];
  const turn: AssistantTurnRecord = {
    id: 'one',
    question: 'When?',
    answer: { text: 'Monday [1], in the hall [2] [3].', citations, lastSyncedAt: null },
  };

  test.each([
    [[2, 2, 1], '- Week 3, page 4 [1]\n- Notice  new  [2]', ['b', 'a']],
    [[1, 4], 'Which claim would you like me to trace to its source?', []],
    [[], 'Which claim would you like me to trace to its source?', []],
  ])('is traced by the numbers %j', (citationNumbers, text, ids) => {
    const answer = historicalSources(turn, { turnId: 'one', kind: 'source', citationNumbers }, 'en');
    expect([answer.text, answer.citations.map(({ sourceId }) => sourceId)]).toEqual([text, ids]);
  });

  test('keeps every source in a new wording, and gains neither a source nor a link', () => {
    expect(historicalEdit('Monday [1] [3].', turn)).toMatchObject({
      text: 'Monday [1] [3].\n\n[2]',
      citations,
    });
    expect(historicalEdit('[Page 9](slide:9) [1] [2] [3]', turn).text).toBe('Page 9 [1] [2] [3]');
    expect(() => historicalEdit('Monday [4].', turn)).toThrow('invalid source number');
    expect(() => historicalEdit('Monday [1], see https://example.org', turn)).toThrow('link');
  });
});

test.each([
  ['', 5, 'cited, file 1, notice 1, file 2, 중간 범위'],
  ['중간고사는 언제?', 2, '중간 범위, cited'],
  ['NOTICE 1', 1, 'notice 1'],
])('hints for %j: matches, then what was cited, then each kind in turn', (query, limit, titles) => {
  const items = [
    ...['file 1', 'file 2', 'file 3'].map((title) => ({ title, kind: 'file' })),
    ...['notice 1', '중간 범위', 'cited'].map((title) => ({ id: title, title, kind: 'announcement' })),
  ];
  const hints = discoveryHints(items, query, limit, new Set(['announcement:cited']));
  expect(hints.map(({ title }) => title).join(', ')).toBe(titles);
});
