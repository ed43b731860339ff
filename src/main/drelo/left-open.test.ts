/*
 * Checks that a sync finds files to which only links lead, and that its later passes stay frugal.
 * hideLists empties the lists of each course into unlisted files and pages and links them from a
 * home page, then calls hideFurther for what lies behind other texts and modules. The test
 * connects only after that, so the first reading already meets the hidden courses. It then plays
 * two hours in steps of two minutes, clearing the recorded requests and list views before each
 * step so that every check counts one step alone.
 */
import { assert, expect, onTestFinished, test, vi } from 'vitest';
import { DRELO_ORIGIN } from '#contracts/build-settings';
import { openSync, TOKEN } from '../../../test/open-sync.ts';
import { OWN_SITE } from '../../../test/stand-ins/lms.ts';
import { fileRecord, type LmsCourse, type LmsRecord } from '../../../test/stand-ins/lms-records.ts';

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
  // The id that fileLinksIn works out for a link with an institution: in course 3, "1~3" becomes 1
  // × 10^13 + 3. A number still holds that exactly.
  const abroad = fileRecord(10 ** 13 + record.id, 'Abroad.txt', 0, '2026-03-02T00:00:00Z');
  unlistedFiles.push(lms.store('Abroad.txt', bytesOf('Abroad.txt'), abroad), ...lists.files.splice(0));
  // Made once all files are in unlistedFiles, or some would have no link. None of these addresses
  // carries a location, not even that of Notes.txt, which opens only through this page.
  const links = unlistedFiles.map(({ id }) =>
    id === abroad.id ? `/files/1~${record.id}` : `/courses/${record.id}/files/${id}?wrap=1`,
  );
  const body = links.map((address) => `<a href="${address}">Read this</a>`).join();
  unlistedPages.push(...lists.pages.splice(0));
  // Pushed last, as hideFurther takes the last unlisted page for the welcome page and adds to its
  // body.
  unlistedPages.push({ page_id: homeId, url: 'welcome', title: 'Welcome', body, front_page: true });
  record.default_view = 'wiki';
  hideFurther(lms, course);
  course.closed = { files: 403, pages: 404 };
}

/**
 * What lies one step further: pages to which only a text leads, and files that open only to who comes from the text
 * that carries or shows them.
 */
function hideFurther(lms: Student['outside']['lms'], course: LmsCourse): void {
  const { record, lists, unlistedFiles, unlistedPages } = course;
  const [welcome] = unlistedPages.slice(-1);
  const [notice, shown] = lists.announcements;
  const [discussion] = lists.discussions;
  assert(welcome && notice && shown && discussion);
  // Without opensThrough, Object.assign gets undefined, which it ignores, and the file has no such
  // condition.
  const add = (name: string, opensThrough?: string) => {
    const file = lms.store(name, new TextEncoder().encode(`${name} of course ${record.id}`));
    unlistedFiles.push(Object.assign(file, opensThrough && { opensThrough }));
    return file;
  };
  const frame = ({ id }: LmsRecord, more = '') =>
    `<iframe src="/courses/${record.id}/files/${id}?embedded=true${more}"></iframe>`;
  // Written with the full address and a fragment, unlike the relative file links, so both forms
  // have to be understood.
  const link = (page: string) => `<a href="${DRELO_ORIGIN}/courses/${record.id}/pages/${page}#top">Go on</a>`;
  const addPage = (url: string, body: string) =>
    unlistedPages.push({ page_id: record.id * 100 + unlistedPages.length, url, title: `On ${url}`, body });

  // No page is added for the second link. Such a dead end mustn't keep the other files from
  // arriving.
  welcome.body += link('week-1') + link('not-published-yet');
  // The links run in circles: welcome, week-1, week-2 and back. Following them ends only if pages
  // already read are remembered.
  addPage('week-1', frame(add('Week 1.txt')) + link('week-2') + link('welcome'));
  // The location in the link isn't this page's own id, so it has to be taken from the address.
  // There it follows "&amp;", which is why the pattern in file-links.ts also accepts a semicolon
  // before "location=".
  addPage('week-2', frame(add('Week 2.txt', 'wiki_page_7'), '&amp;location=wiki_page_7') + link('week-1'));
  // Only the message of the second announcement leads here.
  addPage('told', frame(add('Told.txt')));
  notice.attachments = [add('Carried.txt', `discussion_topic_${notice.id}`)];
  shown.message += frame(add('Shown.txt', `discussion_topic_${shown.id}`)) + link('told');
  discussion.message += frame(add('Discussed.txt', `discussion_topic_${discussion.id}`));
  // Both items have the same kind of path, but the second lies on another host, so its file must
  // not be fetched.
  lists.modules.push({
    id: record.id * 100,
    items_count: 2,
    items: [add('Entered.txt'), add('Elsewhere.txt')].map(({ id }, index) => ({
      id,
      type: 'ExternalUrl',
      external_url: `${index ? 'https://blogs.school.example' : DRELO_ORIGIN}/courses/${record.id}/files/${id}`,
    })),
  });
  record.syllabus_body += frame(add('Plan.txt', `course_syllabus_${record.id}`));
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
    // Each course gains 7 files in hideLists and 9 in hideFurther. All but Elsewhere.txt are to
    // arrive, which makes 15.
    expect(files).toHaveLength(17 + 5 * 15);
    expect(files.filter(({ error, versions }) => error || versions.length === 0)).toEqual([]);

    onTestFinished(() => void vi.useRealTimers());
    const start = Date.now();
    // Of the 60 steps, nine run a pass: the seven multiples of 16, and minutes 20 and 40 as if the
    // student had asked. The other 51 only check announcements.
    for (let minute = 2; minute <= 120; minute += 2) {
      vi.setSystemTime(start + minute * MINUTE);
      lms.listViews.length = 0;
      outside.requests.length = 0;
      const minutesBefore = lms.activeMinutes;
      const isAsked = minute === 20 || minute === 40;
      if (isAsked || minute % 16 === 0) {
        sync.start(isAsked);
        await sync.idle();
        // No list may be viewed twice within one pass.
        expect(new Set(lms.listViews).size).toBe(lms.listViews.length);
        if (!isAsked) expect(outside.requests.length).toBeLessThanOrEqual(60);
      } else {
        sync.checkAnnouncements();
        await sync.idle();
        // A check costs exactly one request, views no list and adds nothing to the active minutes.
        expect([outside.requests.length, lms.listViews, lms.activeMinutes]).toEqual([1, [], minutesBefore]);
      }
    }
    // The home page of each course, at its first reading.
    expect(lms.views).toEqual(lms.courses.map(() => 'page welcome'));
  },
);
