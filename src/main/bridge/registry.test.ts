import { expect, test, vi } from 'vitest';
import { updateWork } from '../updates/index.ts';
import type { Handlers } from './handlers.ts';
import { answerRequests } from './registry.ts';

const answering = (handlers: Partial<Handlers>, installing = false) =>
  answerRequests(handlers as Handlers, { installing });

test.each([
  ['app:set-locale', 'fr', 'Invalid option: expected one of "en"|"ko"'],
  ['app:set-shortcuts', { find: 'CommandOrControl+K' }, 'Invalid or conflicting shortcut'],
  ['pdf:request', { action: 'read', id: '../other' }, 'id: Invalid GUID'],
  [
    'drelo:request',
    { action: 'connect', token: '0123456789', siteUrl: 'http://lms.example' },
    'Enter the HTTPS address of your Drelo or Canvas site.',
  ],
  ['constructor', undefined, 'Unknown request.'],
])('%s is refused with its reason, before any work', async (channel, value, reason) => {
  const handler = vi.fn();
  const refusal = await answering({ [channel]: handler })(channel, value).catch((error) => error.message);
  expect(refusal).toBe(reason);
  expect(handler).not.toHaveBeenCalled();
});

test('a request counts as work until it ends, however it ends', async () => {
  const answer = answering({
    'app:shortcuts'() {
      throw new Error('At once');
    },
    'auth:models': () => Promise.reject(new Error('Later')),
  });
  const answers = [answer('app:shortcuts', undefined), answer('auth:models', undefined)];
  expect(updateWork.busy).toBe(true);
  await Promise.allSettled(answers);
  expect(updateWork.busy).toBe(false);
});

test('while an update installs, only its own requests are answered', async () => {
  const answer = answering({ 'app:update-check': () => null, 'app:shortcuts': () => ({}) }, true);
  expect(await answer('app:update-check', undefined)).toBeNull();
  await expect(answer('app:shortcuts', undefined)).rejects.toThrow('Mivex is restarting for an update.');
});
