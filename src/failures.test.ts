import { expect, test } from 'vitest';
import { explainStored, Failure, storedCode, toStored } from './failures.ts';

const locked = new Failure('materialLocked');
const refused = new Failure('dreloRefused', { detail: '500' });

test.each([
  ['with its code', toStored(locked), 'materialLocked', 'Drelo에서 잠긴 자료예요.'],
  ['with a detail', toStored(refused), 'dreloRefused', 'Drelo에서 이 요청을 처리하지 못했어요(500).'],
  ['in words of another day', { ...toStored(locked), error: 'Locked.' }, 'materialLocked', /잠긴/],
  ['as an older record has it', { error: locked.message }, 'materialLocked', /잠긴/],
  ['that nobody foresaw', { error: 'Syllabus: no room' }, undefined, 'Syllabus: no room'],
  ['of a newer program', { error: 'Gone.', failure: { code: 'unheardOf' as never } }, 'unheardOf', 'Gone.'],
  ['that is over', toStored(), undefined, null],
])('a record’s failure %s', (_, stored, code, shown) => {
  expect(storedCode(stored)).toBe(code);
  const said = explainStored(stored, 'ko');
  if (shown instanceof RegExp) expect(said).toMatch(shown);
  else expect(said).toBe(shown);
});
