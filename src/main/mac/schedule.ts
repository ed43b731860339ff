import type { DreloCourse, DreloEvent, DreloSource } from '#contracts/drelo';
import { datesThatCount } from '#contracts/semesters';
import { seoulDate } from '#shared/seoul';
import { type DreloStore, semestersOf } from '../drelo/index.ts';

/** What the calendar's entries and the reminders are planned from. */
export interface Schedule {
  events: DreloEvent[];
  courses: DreloCourse[];
  sourceOf(id: string): DreloSource | undefined;
}

export const scheduleOf = (store: DreloStore): Schedule => ({
  events: store.events().filter(datesThatCount(semestersOf(store), seoulDate())),
  courses: store.courses(),
  sourceOf: (id) => store.source(id),
});
