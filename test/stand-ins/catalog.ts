/*
 * Answers requests to a course catalogue from the demo's semester. A visitor first fetches the
 * start page for a session cookie, without which the other requests get a 403. A search then
 * returns HTML cards, and a lecture request returns JSON for one section. `lectureKey` both writes
 * the link of `lecturePage` and recognises the course in a lecture request, so the two can't drift
 * apart.
 */
import { CATALOG_ORIGIN } from '#contracts/build-settings';
import type { Service } from './network.ts';
import { type Course, semester, termOf, weekdays } from './semester.ts';

const session = 'JSESSIONID=catalogue-visitor';
/**
 * Each value is two codes of ten characters in a row. The search compares the whole, while
 * `lectureKey` cuts it in two.
 */
const seasonCodes = {
  spring: 'U000200001U000300001',
  fall: 'U000200002U000300001',
};

/** "EE 301" of the first course is 401.301 in the catalogue. */
const codeOf = (course: Course) => `${401 + semester.courses.indexOf(course)}.${course.code.slice(-3)}`;

/**
 * The position of a weekday picks its letter, so `weekdays` has to begin with Sunday as the string
 * does. A Monday class reads 월(09:00~10:15).
 */
const hoursOf = ({ meetings }: Course) =>
  meetings.map(
    ({ weekday, start, end }) => `${'일월화수목금토'[weekdays.indexOf(weekday)]}(${start}~${end})`,
  );

/** What names one section of one term. */
function lectureKey(course: Course, now: Date) {
  const { year, semester: season } = termOf(now);
  return {
    openSchyy: String(year),
    openShtmFg: seasonCodes[season].slice(0, 10),
    openDetaShtmFg: seasonCodes[season].slice(10),
    sbjtCd: codeOf(course),
    ltNo: course.section,
    sbjtSubhCd: '000',
  };
}

/** The course's page in the catalogue, as a syllabus embeds it. */
export const lecturePage = (course: Course, now: Date) =>
  `${CATALOG_ORIGIN}/sugang/cc/cc103.action?${new URLSearchParams(lectureKey(course, now))}`;

/** The university's public course catalogue, with the semester's weekly meetings. */
export function catalogService(now: Date): Service {
  const { year, semester: season } = termOf(now);

  function search(form: URLSearchParams): Response {
    const isThisTerm =
      form.get('srchOpenSchyy') === String(year) && form.get('srchOpenShtm') === seasonCodes[season];
    // A title finds every course that contains it. Only without one does the code count, and that
    // has to match in full.
    const title = form.get('srchSbjtNm');
    const found = semester.courses.filter((course) =>
      title ? course.title.includes(title) : codeOf(course) === form.get('srchSbjtCd'),
    );
    // All results fit on the first page. Later pages are empty, as is the answer for another term.
    const cards = isThisTerm && form.get('pageNo') === '1' ? found.map(card) : [];
    return new Response(`<!doctype html>${cards.join('')}`, {
      headers: { 'content-type': 'text/html; charset=UTF-8' },
    });
  }

  function lecture(form: URLSearchParams): Response {
    // Each field has to equal the key's, so a missing field or another term finds no course and
    // the answer is an empty object.
    const course = semester.courses.find((one) =>
      Object.entries(lectureKey(one, now)).every(([name, value]) => form.get(name) === value),
    );
    if (!course) return Response.json({});
    // Code and section go into LISTTAB01, and the remaining fields of the key stay at the top
    // level.
    const { sbjtCd, ltNo, ...term } = lectureKey(course, now);
    return Response.json({
      ...term,
      LISTTAB01: {
        sbjtCd,
        ltNo,
        sbjtNm: course.title,
        profNm: course.instructor.name,
        credit: course.credits,
      },
      ltTime: hoursOf(course),
      ltRoom: course.meetings.map(({ room }) => room),
    });
  }

  return async (request) => {
    const page = new URL(request.url).pathname.replace('/sugang/cc/', '');
    // This comes before the cookie check because it is where the cookie is handed out.
    if (page === 'cc100.action') return new Response('', { headers: { 'set-cookie': `${session}; Path=/` } });
    if (!request.headers.get('cookie')?.includes(session)) return new Response(null, { status: 403 });
    const form = new URLSearchParams(await request.text());
    if (page === 'cc100InterfaceSrch.action') return search(form);
    return page === 'cc101ajax.action' ? lecture(form) : new Response(null, { status: 404 });
  };
}

/**
 * Defined below its use, which works because `search` runs only on a request, when the module has
 * loaded.
 */
const card = (course: Course) => `
  <div class="course-info-item">
    <input type="hidden" name="sbjtCd" value="${codeOf(course)}">
    <input type="hidden" name="ltNo" value="${course.section}">
    <input type="hidden" name="sbjtNm" value="${course.title}">
    <ul>
      <li class="txt"><span>${course.instructor.name}</span><span>${course.code.slice(0, 2)}</span></li>
      <li>정원(재학생) <em>42/60</em> 학점 <em>${course.credits}</em> ${hoursOf(course).join(' ')}</li>
    </ul>
  </div>`;
