// The addresses of the university's course catalogue, and how its pages are read.
import { z } from 'zod';
import { CATALOG_ORIGIN } from '#contracts/build-settings';
import type { ScrapedCourse } from '#core/schemas/courses';
import { type Meeting, parseKoreanClockMeetings } from '#core/schemas/meetings';
import type { Semester } from '#core/schemas/terms';
import { singleSpaced } from '#shared/plain-words';

export const TARVEL_BASE = `${CATALOG_ORIGIN}/sugang/cc`;
export const SEARCH_PAGE = `${TARVEL_BASE}/cc100.action`;
export const LECTURE_PAGE = `${TARVEL_BASE}/cc103.action`;

/** The first ten characters are the catalogue's `openShtmFg`, the last ten its `openDetaShtmFg`. */
export const TARVEL_SEMESTER_CODE: Record<Semester, string> = {
  spring: 'U000200001U000300001',
  summer: 'U000200001U000300002',
  fall: 'U000200002U000300001',
  winter: 'U000200002U000300002',
};

/**
 * Makes sections comparable as strings: 2, '2' and '002' all give '002', while an empty string
 * gives '000'.
 */
export const paddedSection = (section: string | number) => String(section).padStart(3, '0');

/**
 * `&amp;` is decoded last, so that `&amp;nbsp;` stays the literal text `&nbsp;` instead of being
 * decoded twice.
 */
const plain = (html: string) =>
  singleSpaced(
    html
      .replace(/<[^<>]*>/g, '')
      .replaceAll('&nbsp;', ' ')
      .replaceAll('&amp;', '&'),
  );

/**
 * Null means that nothing matched. A matched '0' is still a non-empty string, so it comes back as
 * the number 0.
 */
const numberIn = (text: string, pattern: RegExp) => {
  const digits = pattern.exec(text)?.[1];
  return digits ? Number(digits) : null;
};

function parseTarvelCourseCard(card: string): ScrapedCourse | undefined {
  // Finds `value` only after `name` and inside the same tag, so one input never takes its
  // neighbour's value. A blank value counts as missing.
  const input = (name: string) =>
    new RegExp(`name=["']${name}["'](?:(?!name=)[^>])*?value="([^"]*)"`, 'i').exec(card)?.[1]?.trim() || null;
  const courseCode = input('sbjtCd');
  if (!courseCode) return undefined;
  const sectionNo = input('ltNo') ?? '';
  // Hours inside an HTML comment must not become meetings. A comment that is never closed swallows
  // the rest of the card.
  const visible = card.replace(/<!--.*?(?:-->|$)/gs, '').replace(/<input\b[^<>]*>/gi, '');
  const [people = ''] =
    visible
      .split(/<li\b/i)
      .find((item) => /^[^<>]*class="txt"/i.test(item))
      ?.split(/<\/li>/i, 1) ?? [];
  // Matches innermost spans only and goes by position: the first is the professor, the second the
  // department.
  const [professorKo = null, departmentKo = null] = Array.from(
    people.matchAll(/<span[^<>]*>((?:(?!<span).)*?)<\/span>/gis),
    ([, html = '']) => plain(html) || null,
  );
  // Takes the number after the slash, so `<em>35/40</em>` gives 40.
  const capacity = numberIn(visible, /정원\s*\([^()]*\)\s*<em[^<>]*>[^</]*\/\s*(\d+)/);
  const meetings = parseKoreanClockMeetings(visible);
  return {
    courseCode,
    titleKo: plain(input('sbjtNm') ?? '') || null,
    departmentKo,
    professorKo,
    credits: numberIn(visible, /학점\s*<em[^<>]*>\s*(\d+(?:\.\d+)?)/),
    sections: [{ sectionNo, capacity, professorKo, meetings, raw: { sbjtCd: courseCode, sectionNo } }],
  };
}

/** One course for each card, with that card's section. */
export const parseTarvelSearchHtml = (html: string): ScrapedCourse[] =>
  html
    .split('class="course-info-item"')
    .slice(1)
    .flatMap((card) => parseTarvelCourseCard(card) ?? []);

/**
 * Numbers become strings, because the answer is later compared with the strings that were asked
 * for.
 */
const textOrNumber = z.union([z.string(), z.number()]).transform(String);

/** The answer of the lecture-detail call, as far as it names the section and its rooms. */
export const TarvelLectureSchema = z
  .object({
    openSchyy: textOrNumber,
    openShtmFg: z.string(),
    openDetaShtmFg: z.string(),
    sbjtSubhCd: textOrNumber,
    LISTTAB01: z.object({ sbjtCd: z.string(), ltNo: textOrNumber }),
    ltTime: z.array(z.string()),
    ltRoom: z.array(z.string()),
  })
  .refine(({ ltTime, ltRoom }) => ltTime.length === ltRoom.length);

/**
 * Times and rooms belong together by index, which the schema's equal-length check makes possible.
 * All meetings read from one time entry share its room, and a blank or '-' becomes null.
 */
export function parseTarvelLecture({ ltTime, ltRoom }: z.infer<typeof TarvelLectureSchema>): Meeting[] {
  return ltTime.flatMap((time, index) => {
    const room = ltRoom[index]?.trim();
    return parseKoreanClockMeetings(time).map((meeting) => ({
      ...meeting,
      room: room && room !== '-' ? room : null,
    }));
  });
}
