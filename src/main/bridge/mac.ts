import type { Host } from '../host.ts';
import type { Handlers } from './handlers.ts';

export const macHandlers = ({ appleCalendar, notifications }: Host) =>
  ({
    'calendar:request': {
      status: () => appleCalendar.status,
      list: () => appleCalendar.list(),
      select: ({ id }) => appleCalendar.select(id),
      sync: () => appleCalendar.sync(),
    },
    'notifications:request': (request) => notifications.request(request),
  }) satisfies Partial<Handlers>;
