// The same semester as most universities have it: nobody has tidied it up.
import { type openLms, sendFile } from './lms.ts';
import type { LmsCourse, LmsRecord } from './lms-records.ts';
import { brokenAfter } from './network.ts';

type Lms = ReturnType<typeof openLms>['lms'];

const PAGES_PER_COURSE = 26;

const link = (id: unknown, label: string, course = 101) =>
  `<a class="instructure_file_link" href="/courses/${course}/files/${id}?wrap=1" data-api-endpoint="/api/v1/courses/${course}/files/${id}">${label}</a>`;
const picture = (id: unknown) =>
  `<p><img id="${id}" src="/courses/101/files/${id}/preview" alt="a > b" data-api-endpoint="/api/v1/courses/101/files/${id}" data-api-returntype="File" /></p>`;

/**
 * Makes the site untidy before a student connects. `lecture` becomes files in places where a lecture is easily
 * missed; their names are returned.
 */
export function makeUntidy(lms: Lms, lecture: Uint8Array) {
  lms.pageSize = 100;
  lms.maxEmbeddedItems = 60;
  const [signals, quantum, structures, economics] = lms.courses;
  if (!signals || !quantum || !structures || !economics) throw new Error('A course is missing.');
  for (const [index, course] of lms.courses.entries()) {
    course.record.term = { id: 1, name: 'Default Term', start_at: null, end_at: null };
    Object.assign(course.record, { start_at: null, end_at: null });
    addPages(lms, course, index);
  }

  // It lies in another course, and only a notice leads to it.
  const elsewhere = lms.store('Week 0 - Basics.pdf', lecture);
  lms.filesElsewhere.push(elsewhere);
  signals.lists.announcements.push({
    id: 9001,
    title: 'Before the first lecture',
    message: `${picture(addPicture(lms, signals))}<p>${link(elsewhere.id, 'Read this', 999)}</p>`,
    posted_at: signals.record.created_at,
    is_announcement: true,
  });

  // The lists of files and of pages are hidden, as most teachers have them. The modules lead to both.
  quantum.closed = { files: 403, pages: 404 };
  quantum.unlistedPages.push(...quantum.lists.pages.splice(0));

  const slow = lms.upload(economics, 'Week 10 - Recording notes.pdf', lecture);
  // Its line breaks again and again.
  lms.sending.set(Number(slow.id), (request, bytes) =>
    brokenAfter(sendFile(request, bytes), Math.ceil(bytes.length / 3)),
  );

  // What no student can get.
  for (const [name, status] of [
    ['Solutions.pdf', 403],
    ['Old exam.pdf', 401],
  ] as const) {
    const { id } = lms.upload(structures, name, lecture);
    lms.sending.set(Number(id), () => new Response(null, { status }));
  }
  lms.upload(economics, 'Broken.pdf', new TextEncoder().encode('<title>Sign in to upload</title>'));
  Object.assign(economics.lists.pages[3] ?? {}, { refuses: 403 });
  return {
    lectures: ['Week 0 - Basics', 'Week 10 - Recording notes'],
    refused: ['Solutions.pdf', 'Old exam.pdf', 'Broken.pdf'],
  };
}

/** To each course's own two, pages that a module asks the student to view, with pictures and formulas in them. */
function addPages(lms: Lms, course: LmsCourse, index: number): void {
  const items: LmsRecord[] = [];
  for (let number = 3; number <= PAGES_PER_COURSE; number++) {
    const page: LmsRecord = {
      page_id: Number(course.record.id) * 1000 + number,
      url: `unit-${number}`,
      title: `Unit ${number}`,
      body: `<p>What to read for unit ${number}.</p>${picture(addPicture(lms, course))}`,
      updated_at: course.record.created_at,
      locked_for_user: number % 9 === 8,
    };
    if (number === 5) Object.assign(page, { url: 'reading-list', formerUrl: 'unit-5' });
    course.lists.pages.push(page);
    items.push({
      id: Number(course.record.id) * 1000 + number,
      type: 'Page',
      page_url: `unit-${number}`,
      title: page.title,
      completion_requirement: { type: 'must_view', completed: false },
      content_details: { locked_for_user: page.locked_for_user },
    });
  }
  course.lists.modules.push({ id: 90_000 + index, name: 'Units', items_count: items.length, items });
}

function addPicture(lms: Lms, course: LmsCourse): unknown {
  const file = lms.store('image.png', new TextEncoder().encode('A picture'));
  course.unlistedFiles.push(Object.assign(file, { 'content-type': 'image/png', hidden_for_user: true }));
  return file.id;
}
