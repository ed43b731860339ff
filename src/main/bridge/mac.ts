import type { Handlers } from './handlers.ts';

/** Apple Calendar and notifications need native programs that this build doesn't have. */
export const macHandlers = {
  'calendar:request': ({ action }) =>
    action === 'list' ? { error: 'unavailable' } : { title: null, syncing: false, error: 'unavailable' },
  'notifications:request': () => ({
    announcements: false,
    deadlineChanges: false,
    reminders: false,
    permission: 'unavailable',
  }),
} satisfies Partial<Handlers>;
