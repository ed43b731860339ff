import { expect, onTestFinished, test, vi } from 'vitest';
import { DRELO_ORIGIN } from '#contracts/build-settings';
import { openSync, TOKEN } from '../../../test/open-sync.ts';
import { OWN_SITE } from '../../../test/stand-ins/lms.ts';
import { fileRecord, type LmsCourse } from '../../../test/stand-ins/lms-records.ts';

type Student = Awaited<ReturnType<typeof openSync>>;

const MINUTE = 60_000;

/** As many teachers have it: the lists of pages and files are hidden, and the home page leads to all that there is. */
function hideLists({ outside: { lms } }: Student, course: LmsCourse): void {
  const { record, lists, unlistedFiles, unlistedPages } = course;
  const homeId = record.id * 100;
  const bytesOf = (name: string) => new TextEncoder().encode(`${name} of course ${record.id}`);
  for (const name of ['data.csv', 'page.html', 'sort.py', 'sort.c', 'Notes.txt', 'Code.zip'])
    unlistedFiles.push(lms.store(name, bytesOf(name)));
  // It opens only to who comes from the page.
  Object.assign(unlistedFiles[4] ?? {}, { opensThrough: `wiki_page_${homeId}` });
  const abroad = fileRecord(10 ** 13 + record.id, 'Abroad.txt', 0, '2026-03-02T00:00:00Z');
  unlistedFiles.push(lms.store('Abroad.txt', bytesOf('Abroad.txt'), abroad), ...lists.files.splice(0));
  const links = unlistedFiles.map(({ id }) =>
    id === abroad.id ? `/files/1~${record.id}` : `/courses/${record.id}/files/${id}?wrap=1`,
  );
  const body = links.map((address) => `<a href="${address}">Read this</a>`).join();
  unlistedPages.push(...lists.pages.splice(0));
  unlistedPages.push({ page_id: homeId, url: 'welcome', title: 'Welcome', body, front_page: true });
  record.default_view = 'wiki';
  course.closed = { files: 403, pages: 404 };
}

test.each([DRELO_ORIGIN, OWN_SITE])(
  'at %s every file arrives, and a teacher sees which lists Mivex has read, and nothing else',
  async (site) => {
    await using student = await openSync();
    const { sync, outside } = student;
    const { lms } = outside;
    Object.assign(lms, { pageSize: 100, maxEmbeddedItems: 60 });
    for (const course of lms.courses) hideLists(student, course);
    const { courses } = await sync.connect(TOKEN, true, site);
    await sync.select(courses.map(({ remoteId }) => remoteId));
    await sync.idle();
    const files = sync.snapshot().sources.filter(({ kind }) => kind === 'file');
    expect(files).toHaveLength(15 + 5 * 7);
    expect(files.filter(({ error, versions }) => error || versions.length === 0)).toEqual([]);

    onTestFinished(() => void vi.useRealTimers());
    const start = Date.now();
    for (let minute = 2; minute <= 120; minute += 2) {
      vi.setSystemTime(start + minute * MINUTE);
      lms.listViews.length = 0;
      outside.requests.length = 0;
      const minutesBefore = lms.activeMinutes;
      const isAsked = minute === 20 || minute === 40;
      if (isAsked || minute % 16 === 0) {
        sync.start(isAsked);
        await sync.idle();
        expect(new Set(lms.listViews).size).toBe(lms.listViews.length);
        expect(outside.requests.length).toBeLessThanOrEqual(60);
      } else {
        sync.checkAnnouncements();
        await sync.idle();
        expect([outside.requests.length, lms.listViews, lms.activeMinutes]).toEqual([1, [], minutesBefore]);
      }
    }
    // The home page of each course, at its first reading.
    expect(lms.views).toEqual(lms.courses.map(() => 'page welcome'));
  },
);
