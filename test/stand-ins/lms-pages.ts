// The LMS as a student's browser sees it.
import { readFileSync } from 'node:fs';
import { DRELO_ORIGIN } from '#contracts/build-settings';
import type { LmsCourse, LmsRecord } from './lms-records.ts';

// Not every machine has Korean letters of its own.
const fontFile = 'node_modules/pretendard/dist/web/variable/woff2/PretendardVariable.woff2';
const style = `@font-face { font-family: Site; font-weight: 100 900; src: url(/font) }
  :root { color-scheme: light dark; font: 16px/1.6 Site }
  body { max-width: 44rem; margin: 2rem auto; padding: 0 1rem } iframe { display: none }`;

/**
 * Assignments carry a name, while announcements, discussions and pages carry a title.
 */
const nameOf = (record: LmsRecord) => record.title ?? record.name;
/**
 * Without the origin, a record's address can be compared with the path that was asked for.
 */
const pathOf = (record: LmsRecord) => String(record.html_url).replace(DRELO_ORIGIN, '');
const homeOf = ({ record }: LmsCourse) => `/courses/${record.id}`;
const link = (path: string, label: unknown) => `<a href="${path}">${label}</a>`;
const list = (items: string[]) => `<ul>${items.map((item) => `<li>${item}`).join('')}</ul>`;

/**
 * The keys are the headings of the course page, in this order. Unlisted pages are included, so
 * they can be opened here too. Files and modules have no area.
 */
const areasOf = ({ lists, unlistedPages }: LmsCourse) => ({
  Announcements: lists.announcements,
  Assignments: lists.assignments,
  Discussions: lists.discussions,
  Pages: [...lists.pages, ...unlistedPages],
});

/**
 * The empty `data:` icon keeps the browser from asking the server for a favicon.
 */
function page(heading: unknown, content: unknown, ...trail: string[]): Response {
  const html = `<!doctype html><title>Drelo</title><link rel="icon" href="data:,"><style>${style}</style>
    <nav>${[link('/', 'Drelo'), ...trail].join(' › ')}</nav><h1>${heading}</h1>${content}`;
  return new Response(html, { headers: { 'content-type': 'text/html; charset=utf-8' } });
}

/** The page of a record, else that of its course, else the list of courses. */
export function lmsPage(path: string, courses: LmsCourse[]): Response {
  if (path === '/font') return new Response(readFileSync(fontFile));
  if (path === '/profile/settings')
    return page('Approved Integrations', 'Any token of ten characters or more connects.');
  // The slash at the end of both sides makes whole numbers match: without it /courses/101 would
  // also fit a course 10.
  const course = courses.find((each) => `${path}/`.startsWith(`${homeOf(each)}/`));
  if (!course) return page('Courses', list(courses.map((each) => link(homeOf(each), each.record.name))));

  const areas = Object.entries(areasOf(course));
  // A path below the course that belongs to no record falls through to the course's own page.
  const record = areas.flatMap(([, records]) => records).find((each) => pathOf(each) === path);
  if (record) {
    // The text is in `message` for announcements and discussions, in `description` for assignments
    // and in `body` for pages.
    const body = record.message ?? record.description ?? record.body;
    return page(nameOf(record), body, link(homeOf(course), course.record.name));
  }
  const contents = areas.map(
    ([area, records]) => `<h2>${area}</h2>${list(records.map((each) => link(pathOf(each), nameOf(each))))}`,
  );
  return page(course.record.name, `${contents.join('')}<h2>Syllabus</h2>${course.record.syllabus_body}`);
}
