import { expect, test } from 'vitest';
import { gradeMockExamAnswer } from './grading.ts';

test.each([
  ['multiple_choice', ' b ', 'B', true],
  ['true_false', 'A', 'B', false],
  ['free_response', 'same', 'same', null],
  ['fill_blank', ' Binary   HEAP', 'binary heap', true],
  ['fill_blank', 'n^2', '$n^2$', true],
  ['fill_blank', '\\( n^2 \\)', '$n^2$', true],
  ['fill_blank', '`push`', 'push', true],
  ['fill_blank', 'n^2', '$n^2`', false],
  ['fill_blank', 'Cauchy-Schwarz', 'Cauchy–Schwarz', true],
  ['fill_blank', "Bayes' theorem", 'Bayes’ theorem', true],
  ['fill_blank', '-5 n^2', '−5n²', true],
  ['fill_blank', '10000', '$10,000', true],
  ['fill_blank', '1,5', '15', false],
  ['fill_blank', 'm/s2', 'm/s²', true],
  ['fill_blank', 'Ca2+', 'Ca²⁺', true],
  ['fill_blank', '210', '2¹⁰', false],
  ['fill_blank', 'log^2 n', 'log₂ n', false],
  ['fill_blank', 'log_2 n', 'log₂ n', true],
  ['fill_blank', 'm/s^2', 'm/s2', true],
  ['fill_blank', 'x1^2+y^2', 'x₁² + y²', true],
  ['fill_blank', 'x^2', 'x₂', false],
  ['fill_blank', '해시충돌', '해시 충돌', true],
  ['fill_blank', '', '$$', false],
] as const)('%s: %j against %j is %s', (type, response, answer, grade) => {
  expect(gradeMockExamAnswer(type, response, answer)).toBe(grade);
});
