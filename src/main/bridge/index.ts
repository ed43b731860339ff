import type { Host } from '../host.ts';
import { assistantHandlers } from './assistant.ts';
import { macHandlers } from './mac.ts';
import { answerRequests } from './registry.ts';
import { windowHandlers } from './window.ts';

/** Answers the function that serves every request of the page. */
export const registerHandlers = (host: Host) =>
  answerRequests(
    {
      ...windowHandlers(host),
      ...macHandlers,
      ...assistantHandlers,
    },
    host.restart,
  );
