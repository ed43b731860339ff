import { calendarScript } from '../../src/main/mac/calendar-program.ts';
import type { CalendarProgram } from '../../src/main/mac/index.ts';
import type { Notice, Notifier, Reminder } from '../../src/main/platform/port.ts';
import { type Entry, FakeMac } from '../stand-ins/event-kit.ts';

/** What Mivex has put before the student outside its own window. */
export interface MacState {
  entries: Entry[];
  notices: Notice[];
  reminders: Reminder[];
}

/** A Mac that shows nothing and notes everything. The real calendar script runs on it. */
export function openFakeMac(changed: (state: MacState) => void = () => {}) {
  const calendars = new FakeMac();
  const state: MacState = { entries: [], notices: [], reminders: [] };
  const note = (news: Partial<MacState>) => changed(Object.assign(state, news));
  const calendarProgram: CalendarProgram = async (command, input) => {
    const reply = calendars.run(calendarScript, command, input);
    note({ entries: calendars.entries });
    return reply;
  };
  const notifier: Notifier = {
    mayHide: true,
    permission: async () => 'allowed',
    authorize: async () => 'allowed',
    schedule: async (reminders) => note({ reminders }),
    post: async (notice) => note({ notices: [...state.notices, notice] }),
  };
  return { state, calendars, calendarProgram, notifier };
}
