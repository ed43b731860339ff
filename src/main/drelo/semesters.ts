import type { Semesters } from '#contracts/semesters';
import { SemesterSchema } from '#core/schemas/terms';
import { latestFirst, termKey } from '#shared/terms';
import type { DreloStore } from './store.ts';

/** The terms of the library, as the page lists them too. */
export function semestersOf(store: DreloStore): Semesters {
  const { database } = store;
  const courses = database.rows('courses', 'ORDER BY created_at, rowid');
  const terms = database.rows('terms').map((row) => {
    const term = { year: row.year, semester: SemesterSchema.parse(row.semester) };
    return {
      ...term,
      id: termKey(term),
      startsOn: row.starts_on,
      endsOn: row.ends_on,
      courses: courses.filter(({ term_id }) => term_id === row.id),
    };
  });
  const drelo = {
    courses: store.courses(),
    get events() {
      return store.events();
    },
  };
  return { terms: terms.sort(latestFirst), drelo };
}
