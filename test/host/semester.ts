import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import type { Host } from '../../src/main/host.ts';
import { calendarOf, semester, semesterFolder, termOf } from '../stand-ins/semester.ts';

/** The university's dates for the term, which make it the current one in the holiday months too. */
export function publishTerm({ database }: Host): void {
  const [university] = database.rows('universities', "WHERE code = 'TARVEL'");
  const { year, filedUnder, startsOn, endsOn } = termOf(new Date());
  const term = { university_id: university?.id, year, semester: filedUnder };
  database.mutate(
    'terms',
    { ...term, starts_on: startsOn, ends_on: endsOn },
    'upsert',
    'university_id,year,semester',
  );
}

/** Brings a new student to mid-semester. One who has been through onboarding stays as they are. */
export async function fillSemester(host: Host): Promise<void> {
  const { database, desktop, chatGPT, sync } = host;
  if (database.find('profiles', database.userId)?.onboarded_at) return;
  const hasKeychain = desktop.secrets.available();
  const [{ courses }] = await Promise.all([
    sync.connect('the-token-of-garam', hasKeychain),
    hasKeychain && chatGPT.authService().connect(),
  ]);
  if (hasKeychain) await sync.setCalendarAI(true);
  await sync.select(courses.map(({ remoteId }) => remoteId));
  await sync.idle();
  // The dates stay once they are read. Left on, the reading would send requests into every story.
  if (hasKeychain) await sync.setCalendarAI(false);
  importLectures(host);
  database.mutate(
    'profiles',
    {
      id: database.userId,
      university_id: database.rows('terms')[0]?.university_id,
      onboarded_at: new Date().toISOString(),
      tutorial_step: 'completed',
    },
    'upsert',
  );
}

/** As if the student had imported each on the day it was posted. */
function importLectures({ database, files }: Host): void {
  const { iso } = calendarOf(new Date());
  for (const course of semester.courses) {
    const [row] = database.rows('courses', 'WHERE title = ?', [course.title]);
    for (const { name, path, pages, posted } of course.files.filter(({ name }) => name.endsWith('.pdf'))) {
      const id = randomUUID();
      const storagePath = `${database.userId}/${id}.pdf`;
      files.write('documents', storagePath, readFileSync(`${semesterFolder}/${path}`));
      database.mutate('documents', {
        id,
        user_id: database.userId,
        title: name.slice(0, -'.pdf'.length),
        storage_path: storagePath,
        page_count: pages,
        course_id: row?.id,
        created_at: new Date(iso(posted)).toISOString(),
      });
    }
  }
}
