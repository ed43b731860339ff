// What Mivex does outside its own window: entries in Apple Calendar, and notifications.
import type { AppleCalendarStatus } from '#contracts/settings';
import type { Locale } from '#messages/text';
import type { DreloStore } from '../drelo/index.ts';
import type { Desktop } from '../platform/port.ts';
import { AppleCalendar } from './apple-calendar.ts';
import { type CalendarProgram, nativeCalendar } from './calendar-program.ts';
import { MacNotifications } from './notifications.ts';

export type { AppleCalendar, CalendarProgram, MacNotifications };

interface MacParts {
  desktop: Pick<Desktop, 'notifier' | 'openExternal' | 'onQuit'>;
  store: DreloStore;
  calendarProgram: CalendarProgram | undefined;
  locale(): Locale;
  isConnected(): boolean;
  calendarChanged(status: AppleCalendarStatus): void;
}

export function openMac({ desktop, calendarProgram, calendarChanged, ...parts }: MacParts) {
  const program = calendarProgram ?? (process.platform === 'darwin' ? nativeCalendar : undefined);
  const appleCalendar = new AppleCalendar({ store: parts.store, program, changed: calendarChanged });
  const notifications = new MacNotifications({
    ...parts,
    notifier: desktop.notifier,
    openExternal: (url) => desktop.openExternal(url),
  });
  desktop.onQuit(() => appleCalendar.stop());
  desktop.onQuit(() => notifications.stop());
  return {
    appleCalendar,
    notifications,
    /** For when the events, their marks or the chosen courses have changed. */
    refresh() {
      appleCalendar.schedule();
      notifications.refresh();
    },
  };
}
