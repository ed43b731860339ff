import type { Semesters } from '#contracts/semesters';
import { SemesterSchema } from '#core/schemas/terms';
import { latestFirst, termKey } from '#shared/terms';
import type { DreloStore } from './store.ts';

/** The terms of the library, as the page lists them too. */
export function semestersOf(store: DreloStore): Semesters {
  const { database } = store;
  const courses = database.rows('courses', 'ORDER BY created_at, rowid');
  const terms = new Map<string, Semesters['terms'][number]>();
  for (const row of database.rows('terms')) {
    const term = { year: row.year, semester: SemesterSchema.parse(row.semester) };
    const id = termKey(term);
    const known = terms.get(id); // of another university
    terms.set(id, {
      ...term,
      id,
      startsOn: row.starts_on ?? known?.startsOn,
      endsOn: row.ends_on ?? known?.endsOn,
      courses: [...(known?.courses ?? []), ...courses.filter(({ term_id }) => term_id === row.id)],
    });
  }
  const drelo = {
    courses: store.courses(),
    get events() {
      return store.events();
    },
  };
  return { terms: [...terms.values()].sort(latestFirst), drelo };
}
