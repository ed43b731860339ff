import type { Host } from '../../src/main/host.ts';
import { calendarOf, semester, termOf } from '../stand-ins/semester.ts';

const TOKEN = 'the-token-of-garam';

/** The university's dates for the term, as no site and no student can set them. */
export function publishTerm({ database }: Host): void {
  const now = new Date();
  const { dayOf } = calendarOf(now);
  const { year, semester: season } = termOf(now);
  const [university] = database.rows('universities', "WHERE code = 'TARVEL'");
  const row = {
    university_id: String(university?.id),
    year,
    semester: season,
    starts_on: dayOf({ ...semester.term.start, time: '00:00' }),
    ends_on: dayOf({ ...semester.term.end, time: '00:00' }),
  };
  database.mutate('terms', row, 'upsert', 'university_id,year,semester');
}

export async function readDates({ sync }: Host): Promise<void> {
  await sync.setCalendarAI(true);
  await sync.idle();
  await sync.setCalendarAI(false);
}

async function chooseAllCourses(sync: Host['sync']): Promise<void> {
  await sync.select(sync.snapshot().courses.map(({ remoteId }) => remoteId));
  await sync.idle();
}

/** Brings a new student to mid-semester. The demo and the stories start from a copy of what this leaves. */
export async function fillSemester(host: Host): Promise<void> {
  const { database, chatGPT, sync, textIndex } = host;
  await Promise.all([sync.connect(TOKEN), chatGPT.authService().connect()]);
  await chooseAllCourses(sync);
  sync.start(true); // which finds one that was published late
  await sync.idle();
  await chooseAllCourses(sync);
  await textIndex.warm();
  const [university] = database.rows('universities', "WHERE code = 'TARVEL'");
  const profile = {
    id: database.userId,
    university_id: university?.id,
    onboarded_at: new Date().toISOString(),
    tutorial_step: 'completed',
  };
  database.mutate('profiles', profile, 'upsert');
}

/**
 * A story's first pass runs before its window opens, so that it doesn't take the faults that the story plans.
 * Without the keychain the stored token can't be read: the student pastes it again.
 */
export async function catchUp({ desktop, sync }: Host): Promise<void> {
  if (desktop.secrets.available()) sync.start(true);
  else await sync.connect(TOKEN, false);
  await sync.idle();
}
