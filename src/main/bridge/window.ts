import type { Host } from '../host.ts';
import type { Handlers } from './handlers.ts';

/** The two ways in which the window ends: it closes, or it restarts for an update. */
export const windowHandlers = ({ window, updates, restart }: Host) =>
  ({
    'app:close-ready': ({ id, saved }) => window.answerCloseSave(id, saved === true),
    'app:long-work': (kind) => window.noteLongWork(kind),
    'app:update-check': () => updates.check(),
    'app:update-download': () => updates.download(),
    'app:update-restart': () => restart.restartForUpdate(),
  }) satisfies Partial<Handlers>;
