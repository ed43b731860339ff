// The demo's semester as the LMS words it.
import { statSync } from 'node:fs';
import { extname } from 'node:path';
import { DRELO_ORIGIN } from '#contracts/build-settings';
import { lecturePage } from './catalog.ts';
import { type Course, calendarOf, semester, semesterFolder, termOf } from './semester.ts';

export type LmsRecord = Record<string, unknown>;
export type ListName = 'announcements' | 'discussions' | 'assignments' | 'pages' | 'files' | 'modules';

export interface LmsCourse {
  /**
   * The number in `id` is also the one in the course's address, as `at` builds it in `lmsCourse`.
   */
  record: LmsRecord & { id: number };
  /** The site doesn't tell students of it yet. */
  isUnpublished?: boolean;
  lists: Record<ListName, LmsRecord[]>;
  /** Pages that only a module leads to. */
  unlistedPages: LmsRecord[];
  /** Files in a hidden folder, where the site's editor puts what is uploaded into a text. Links and pictures lead to them. */
  unlistedFiles: LmsRecord[];
  /** The lists that the teacher has closed, with the status that each answers. */
  closed: Partial<Record<ListName, number>>;
}

/**
 * The keys have the dot because `extname` returns it. Other endings become
 * application/octet-stream in `fileRecord`.
 */
const contentTypes: Record<string, string> = {
  '.pdf': 'application/pdf',
  '.docx': 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  '.pptx': 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
};

/**
 * Every id of the semester in one row, each course followed by its records. The position becomes
 * the number, so an id added in the middle shifts all numbers after it, and an id used twice would
 * give both records the same number.
 */
const names = semester.courses.flatMap(({ id, announcements, discussions, assignments, files, modules }) => [
  id,
  ...[announcements, discussions, assignments, files, modules].flat().map((record) => record.id),
]);
/**
 * The first course gets 101, which the links in untidy-site.ts count on. A name that isn't in the
 * row gives 100, since `indexOf` returns -1.
 */
const numberOf = (name = '') => names.indexOf(name) + 101;
/**
 * Stands for the time of whatever has no date of its own, such as when a course, page or
 * assignment was created.
 */
const start = { day: semester.term.start.day, time: '09:00' };

/** Where the content of the file with this number lies. */
export function contentPath(number: number): string | undefined {
  // Goes back from number to file by numbering each id again. A number that belongs to no file of
  // the semester gives undefined.
  const file = semester.courses.flatMap(({ files }) => files).find(({ id }) => numberOf(id) === number);
  return file && `${semesterFolder}/${file.path}`;
}

/**
 * The type follows from the name that is shown, not from where the content lies.
 */
export const fileRecord = (id: number, name: string, size: number, time: string): LmsRecord => ({
  id,
  display_name: name,
  'content-type': contentTypes[extname(name)] ?? 'application/octet-stream',
  size,
  created_at: time,
  updated_at: time,
  url: `${DRELO_ORIGIN}/files/${id}/download?download_frd=1`,
});

/** With `hasCatalog`, the syllabus shows the course's page in the catalogue. */
export function lmsCourse(course: Course, now: Date, hasCatalog: boolean): LmsCourse {
  const { iso, withDates } = calendarOf(now);
  // Spread into a record, this gives the address by which lms-pages.ts finds it.
  const at = (path: string) => ({ html_url: `${DRELO_ORIGIN}/courses/${numberOf(course.id)}/${path}` });
  // Serves announcements and discussions alike. Dates in the text are worked out with the time of
  // the post, whereas assignments and the syllabus use the start of the term.
  const topic = ({ id, title, html, posted }: Course['announcements'][number]) => ({
    id: numberOf(id),
    title: withDates(title, course, posted),
    message: withDates(html, course, posted),
    posted_at: iso(posted),
    attachments: [],
    ...at(`discussion_topics/${numberOf(id)}`),
  });
  // Ten numbers are set aside for each course: the pages of course 101 are 1011 and 1012, and
  // those of course 102 begin at 1021.
  const page = (number: number, url: string, title: { en: string; ko: string }, lines: string[]) => ({
    page_id: numberOf(course.id) * 10 + number,
    url,
    title: title[course.language],
    body: `<p>${lines.join('<br>')}</p>`,
    updated_at: iso(start),
    ...at(`pages/${url}`),
  });
  const hours = course.meetings.map(({ weekday, start, end, room }) => `${weekday} ${start}–${end}, ${room}`);
  const instructor = { en: 'Instructor', ko: '담당 교수' };
  const taughtBy = `<p>${instructor[course.language]}: ${course.instructor.name}</p>`;
  // The address stands in an HTML attribute, so its ampersands are escaped.
  const catalogFrame = `<iframe src="${lecturePage(course, now).replaceAll('&', '&amp;')}"></iframe>`;

  // The size of each file is read from disk here, so a file that the semester names but the folder
  // lacks makes this throw. The empty `unlistedFiles` and `closed` are new objects for each
  // course, which a caller can fill without touching another.
  return {
    record: {
      id: numberOf(course.id),
      name: course.title,
      course_code: course.code,
      default_view: 'modules',
      created_at: iso(start),
      term: {
        id: 1,
        name: termOf(now).name,
        start_at: iso({ ...semester.term.start, time: '00:00' }),
        end_at: iso({ ...semester.term.end, time: '23:59' }),
      },
      // Few teachers give their course dates of its own.
      start_at: course.taught ? iso({ ...course.taught.start, time: '00:00' }) : null,
      end_at: course.taught ? iso({ ...course.taught.end, time: '23:59' }) : null,
      syllabus_body: taughtBy + withDates(course.syllabus, course, start) + (hasCatalog ? catalogFrame : ''),
    },
    lists: {
      announcements: course.announcements.map((post) => ({ ...topic(post), is_announcement: true })),
      discussions: course.discussions.map(topic),
      assignments: course.assignments.map(({ id, title, html, due, state, submitted, points, score }) => ({
        id: numberOf(id),
        name: title,
        description: withDates(html, course, start),
        due_at: iso(due),
        created_at: iso(start),
        updated_at: iso(start),
        points_possible: points,
        submission_types: ['online_upload'],
        submission: {
          workflow_state: state === 'missing' ? 'unsubmitted' : state,
          missing: state === 'missing',
          submitted_at: submitted ? iso(submitted) : null,
          score,
        },
        ...at(`assignments/${numberOf(id)}`),
      })),
      pages: [page(1, 'instructor', instructor, Object.values(course.instructor))],
      files: course.files.map(({ id, name, path, posted }) =>
        fileRecord(numberOf(id), name, statSync(`${semesterFolder}/${path}`).size, iso(posted)),
      ),
      modules: course.modules.map(lmsModule),
    },
    unlistedPages: [page(2, 'class-hours', { en: 'Class hours', ko: '수업 시간' }, hours)],
    unlistedFiles: [],
    closed: {},
  };
}

/** The first module of a course also leads to its unlisted page. */
function lmsModule(module: Course['modules'][number], index: number): LmsRecord {
  // An item leads to a file if it names one, else to an assignment. Item and content share one
  // number.
  const items: LmsRecord[] = module.items.map(({ file, assignment }) => ({
    id: numberOf(file ?? assignment),
    type: file ? 'File' : 'Assignment',
    content_id: numberOf(file ?? assignment),
  }));
  // The page has no entry in `names`, so its item borrows the number of the module. `page_url` has
  // to be the `url` of the unlisted page.
  if (index === 0) items.push({ id: numberOf(module.id), type: 'Page', page_url: 'class-hours' });
  // Counted after the page was added, so the first module's count includes it.
  return { id: numberOf(module.id), name: module.title, items_count: items.length, items };
}
