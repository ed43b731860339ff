import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { currentSemesterForDate } from '#shared/terms';
import type { Host } from '../../src/main/host.ts';
import { calendarOf, semester, semesterFolder } from '../stand-ins/semester.ts';

/** Brings a new student to mid-semester. One who has been through onboarding stays as they are. */
export async function fillSemester(host: Host): Promise<void> {
  const { database } = host;
  if (database.find('profiles', database.userId)?.onboarded_at) return;
  const university = database.mutate(
    'universities',
    { code: 'TARVEL', name_en: 'Tarvel University', name_ko: '타르벨대학교' },
    'upsert',
    'code',
  );
  const term = database.mutate('terms', {
    university_id: university.id,
    ...currentSemesterForDate(new Date()),
  });
  for (const { title } of semester.courses) {
    database.mutate('courses', { user_id: database.userId, term_id: term.id, title, in_timetable: true });
  }
  importLectures(host);
  database.mutate(
    'profiles',
    {
      id: database.userId,
      university_id: university.id,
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
