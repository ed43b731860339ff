import { useEffect } from 'react';
import type { AppleCalendarStatus } from '#contracts/settings';
import { mivex } from './bridge.ts';
import { Resource, useResource } from './resource.ts';

const status = new Resource(() => mivex().appleCalendar.status());

export function useAppleCalendarStatus(): AppleCalendarStatus {
  useEffect(() => {
    status.invalidate(); // it may have changed while nobody listened
    return mivex().appleCalendar.onChange((pushed) => status.set(pushed));
  }, []);
  // On most systems there is none. Its button mustn't show for a moment.
  return useResource(status).value ?? { title: null, syncing: false, isAbsent: true };
}

export const listCalendars = () => mivex().appleCalendar.list();
/** Null disconnects. */
export const selectCalendar = (id: string | null) => mivex().appleCalendar.select(id);
export const syncCalendar = () => mivex().appleCalendar.sync();
