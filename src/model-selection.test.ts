import { expect, test } from 'vitest';
import { selectStudyModel, studyReasoning } from './model-selection.ts';

test.each([
  [['gpt-6-luna', 'big'], 'big', 'big'],
  [['gpt-terra', 'gpt-6-luna'], 'withdrawn', 'gpt-6-luna'],
  [['gpt-mini', 'five:GPT Terra'], null, 'five'],
  [['terrace', 'gpt-NANO'], null, 'gpt-NANO'],
  [['big', 'bigger'], null, 'big'],
  [[], 'withdrawn', ''],
])('of %j, with %s saved, study material is made with "%s"', (offered, saved, chosen) => {
  const models = offered.map((model) => model.split(':')).map(([id = '', name = '']) => ({ id, name }));
  expect(selectStudyModel(models, saved)).toBe(chosen);
});

test('an effort is asked only of the models known to take one', () => {
  const ids = ['gpt-5.6-terra', 'gpt-6-luna-2026', 'gpt-6-lunar', 'GPT-6-luna', 'gpt-5x6-luna'];
  expect(ids.filter(studyReasoning)).toEqual(['gpt-5.6-terra', 'gpt-6-luna-2026']);
});
