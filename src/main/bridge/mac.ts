import type { Host } from '../host.ts';
import type { Handlers } from './handlers.ts';

export const macHandlers = ({ appleCalendar, notifications }: Host) =>
  ({
    'calendar:request': (request) => appleCalendar.request(request),
    'notifications:request': (request) => notifications.request(request),
  }) satisfies Partial<Handlers>;
