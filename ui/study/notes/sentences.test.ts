import { expect, test } from 'vitest';
import { inSentences } from './sentences.ts';

test.each([
  [
    'a paragraph',
    'Why silver?\r\nA silver atom carries just the spin of one\r\nelectron. The nucleus has a moment too.',
    'Why silver?\nA silver atom carries just the spin of one electron.\nThe nucleus has a moment too.',
  ],
  [
    'a Korean paragraph',
    '완화\n가중치가 모두 0 이상이면 미확정 정점 가운데 거리가 가장 작은 것을\n확정한다. 음수가 있으면 틀린다.',
    '완화\n가중치가 모두 0 이상이면 미확정 정점 가운데 거리가 가장 작은 것을 확정한다.\n음수가 있으면 틀린다.',
  ],
  ['a formula', 'The overlap is\ncos\n2\nθ\nNext topic', 'The overlap is\ncos 2 θ\nNext topic'],
  [
    'bullets',
    '• Predict the probabilities along any axis\n• Compute how a spin turns\nstack\nqueue',
    '• Predict the probabilities along any axis\n• Compute how a spin turns\nstack\nqueue',
  ],
])('%s gets the lines that are worth quoting', (_, extracted, quoted) => {
  expect(inSentences(extracted)).toBe(quoted);
});
