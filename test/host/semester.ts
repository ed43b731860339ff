import type { Host } from '../../src/main/host.ts';
import { termOf } from '../stand-ins/semester.ts';

const TOKEN = 'the-token-of-garam';

/** The university's dates for the term, which make it the current one in the holiday months too. */
export function publishTerm({ database }: Host): void {
  const [university] = database.rows('universities', "WHERE code = 'TARVEL'");
  const { year, filedUnder, startsOn, endsOn } = termOf(new Date());
  const term = { university_id: String(university?.id), year, semester: filedUnder };
  database.mutate(
    'terms',
    { ...term, starts_on: startsOn, ends_on: endsOn },
    'upsert',
    'university_id,year,semester',
  );
}

/** Brings a new student to mid-semester. The demo and the stories start from a copy of what this leaves. */
export async function fillSemester(host: Host): Promise<void> {
  const { database, chatGPT, sync, textIndex } = host;
  const [{ courses }] = await Promise.all([sync.connect(TOKEN), chatGPT.authService().connect()]);
  await sync.setCalendarAI(true);
  await sync.select(courses.map(({ remoteId }) => remoteId));
  await sync.idle();
  // The dates that were read stay. If this stayed on, every story would see the model's requests for dates.
  await sync.setCalendarAI(false);
  await textIndex.warm();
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

/**
 * A story's first pass runs before its window opens, so that it doesn't take the faults that the story plans.
 * Without the keychain the stored token can't be read: the student pastes it again.
 */
export async function catchUp({ desktop, sync }: Host): Promise<void> {
  if (desktop.secrets.available()) sync.start(true);
  else await sync.connect(TOKEN, false);
  await sync.idle();
}
