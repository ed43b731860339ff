/*
 * Works out from a course's record which section to look for in the catalogue. Codes come from the
 * course's labels and its syllabus links, the section from the end of the name and the same links,
 * and the title from the name alone. Links are first narrowed to those of the given term; then
 * both sources are merged, and any disagreement on code or section gives no identity. The code
 * decides whether the search goes by code or by title, and the subsubject is needed only to ask
 * for rooms.
 */
import { shortCourseTitle } from '#shared/course-title';
import type { YearAndSemester } from '#shared/terms';
import type { RemoteRecord } from '../client.ts';
import { firstText } from '../source.ts';
import { LECTURE_PAGE, paddedSection, TARVEL_SEMESTER_CODE } from './catalog-pages.ts';

/** What the catalogue needs to find one course's section. */
export interface TimetableIdentity extends YearAndSemester {
  section: string;
  code?: string;
  subsubject?: string;
  title: string;
}

const courseCode = String.raw`(?:M\d{4}\.\d{6}|\d{3,4}\.\d{3}[A-Z]?)`;
/**
 * The lookarounds keep a code from being cut out of a longer one: 'X1301.2019' gives nothing,
 * although '301.201' stands inside it.
 */
const codeInText = new RegExp(String.raw`(?<![A-Z\d.])${courseCode}(?![A-Z\d.])`, 'g');
const wholeCode = new RegExp(`^${courseCode}$`);

/** The syllabus's links to the catalogue's page of a section in this term. */
function lectureLinks(syllabus: string, { year, semester }: YearAndSemester) {
  return [...syllabus.matchAll(/\b(?:href|src)\s*=\s*(?:"([^"]*)"|'([^']*)')/gi)].flatMap(
    ([, double, single]) => {
      // One of the two groups is set, depending on the quotes. `&amp;` has to be decoded before
      // parsing, or the parameters after the first would get wrong names.
      const address = (double ?? single ?? '').replaceAll('&amp;', '&');
      // Relative addresses can't be parsed without a base, so they are skipped.
      if (!URL.canParse(address)) return [];
      const { origin, pathname, searchParams } = new URL(address);
      const value = (name: string) => searchParams.get(name) ?? '';
      const link = { code: value('sbjtCd'), section: value('ltNo'), subsubject: value('sbjtSubhCd') };
      const counts =
        origin + pathname === LECTURE_PAGE &&
        value('openSchyy') === String(year) &&
        value('openShtmFg') + value('openDetaShtmFg') === TARVEL_SEMESTER_CODE[semester] &&
        wholeCode.test(link.code) &&
        /^\d{1,3}$/.test(link.section);
      return counts ? link : [];
    },
  );
}

const distinct = (values: string[]) => [...new Set(values)];

/** Nothing where the course's record names no section, or contradicts itself. */
export function timetableIdentity(
  course: RemoteRecord,
  term: YearAndSemester,
): TimetableIdentity | undefined {
  const name = firstText(course.name);
  const links = lectureLinks(firstText(course.syllabus_body), term);
  const labels = [firstText(course.course_code), firstText(course.sis_course_id), name].join(' ');
  const codes = distinct([...(labels.match(codeInText) ?? []), ...links.map(({ code }) => code)]);
  // Leaves a list of one or none: 'Linear Algebra (2)' gives ['2'].
  const sectionInName = /\((\d{1,3})\)\s*$/.exec(name)?.slice(1) ?? [];
  // Padding comes before the duplicates are removed, so '(1)' in the name and `ltNo=001` in a link
  // count as one section.
  const [section, ...otherSections] = distinct(
    [...sectionInName, ...links.map((link) => link.section)].map(paddedSection),
  );
  const subsubjects = distinct(links.map((link) => link.subsubject).filter((code) => /^\d{3}$/.test(code)));
  const title = shortCourseTitle(name);
  // Having no code is fine, as the title can stand in for it; having two is a contradiction.
  if (!section || otherSections.length > 0 || codes.length > 1 || !title) return undefined;
  // Several subsubjects cost only the rooms, not the whole identity.
  const subsubject = subsubjects.length === 1 ? subsubjects[0] : undefined;
  return { year: term.year, semester: term.semester, section, code: codes[0], subsubject, title };
}
