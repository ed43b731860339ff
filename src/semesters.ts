// What is taught now, and so which term and courses a screen shows unasked. Whoever needs to know asks here.
// A day is Seoul's, as YYYY-MM-DD.
import { type DreloCourse, type DreloEvent, type DreloSnapshot, isFollowed, isListed } from './drelo.ts';
import {
  comingSemester,
  currentSemesterForDate,
  type Days,
  monthsOf,
  namedSeason,
  termKey,
  type YearAndSemester,
} from './shared/terms.ts';

interface TermOfStudent extends YearAndSemester {
  /** Such as "2026-fall". */
  id: string;
  /** Where the university has published them. */
  startsOn?: string | null;
  endsOn?: string | null;
  courses: readonly { id: string }[];
}

/** All terms, the latest first, and what the site tells of their courses. */
export interface Semesters {
  terms: readonly TermOfStudent[];
  drelo: Pick<DreloSnapshot, 'courses' | 'events'>;
}

const DAY_MS = 86_400_000;
/** Sixteen weeks, exams, and a late start or end. */
const LONGEST_SEMESTER = 140;
const HALF_A_YEAR = 190;

const lengthOf = ({ startsOn, endsOn }: Days) => (Date.parse(endsOn) - Date.parse(startsOn)) / DAY_MS;
const daysAfter = (day: string, count: number) =>
  new Date(Date.parse(day) + count * DAY_MS).toISOString().slice(0, 10);

/** The days that are told. Those known before stand in for what is missing or can't be meant. */
function refined(known: Days, { startsOn, endsOn }: { [Key in keyof Days]?: string | null } = {}): Days {
  // A teacher who uses a course again may leave the dates of the year before.
  if (endsOn && lengthOf({ startsOn: endsOn, endsOn: known.startsOn }) > LONGEST_SEMESTER) return known;
  if (startsOn && endsOn) {
    const length = lengthOf({ startsOn, endsOn });
    // Half a year names a semester with its holidays.
    return length < 0 || (length > LONGEST_SEMESTER && length < HALF_A_YEAR) ? known : { startsOn, endsOn };
  }
  if (startsOn) {
    return {
      startsOn,
      endsOn: startsOn <= known.endsOn ? known.endsOn : daysAfter(startsOn, LONGEST_SEMESTER),
    };
  }
  if (!endsOn) return known;
  return {
    endsOn,
    startsOn: known.startsOn <= endsOn ? known.startsOn : daysAfter(endsOn, -LONGEST_SEMESTER),
  };
}

/** By the university, by what the site says of the term's courses, or else by the months. */
function daysOfTerm(term: TermOfStudent, siteCourses: ReadonlyMap<string, DreloCourse>): Days {
  const months = monthsOf(term);
  const told = term.courses
    .map(({ id }) => refined(months, siteCourses.get(id)?.termDays))
    .filter((days) => days !== months && lengthOf(days) <= LONGEST_SEMESTER)
    // The site's summer and winter classes are filed under the same term, and are shorter.
    .sort((one, other) => lengthOf(other) - lengthOf(one));
  return refined(told[0] ?? months, term);
}

/** Undefined while only the months are known. */
export function toldDaysOfTerm({ terms, drelo }: Semesters, termId: string): Days | undefined {
  const term = terms.find(({ id }) => id === termId);
  const days = term && daysOfTerm(term, new Map(drelo.courses.map((course) => [course.id, course])));
  const isGuess = days && days.startsOn === monthsOf(term).startsOn && days.endsOn === monthsOf(term).endsOn;
  return isGuess ? undefined : days;
}

const knownDays = (semesters: Semesters, term: YearAndSemester) =>
  toldDaysOfTerm(semesters, termKey(term)) ?? monthsOf(term);

/** Without dates, a summer or winter class is told by its name. */
function monthsOfShortClass({ term: name }: DreloCourse, { year, semester }: YearAndSemester) {
  const season = namedSeason(name);
  if (season === 'summer') return monthsOf({ year, semester: season });
  // One that closes the autumn is taught after New Year.
  return season === 'winter' && monthsOf({ year: semester === 'fall' ? year + 1 : year, semester: season });
}

const daysOnSite = (known: Days, onSite?: DreloCourse) =>
  refined(refined(known, onSite?.termDays), onSite?.days);

interface DatedCourse extends Days {
  /** Undefined for a class of the student's own. */
  onSite: DreloCourse | undefined;
}

/** One that the student follows, with its first and its last day. */
interface FollowedCourse extends DatedCourse {
  id: string;
  term: TermOfStudent;
}

/** By the list of terms. A screen asks several times for each of them. */
const lastAnswers = new WeakMap<object, { siteCourses: object; followed: FollowedCourse[] }>();

export function followedCourses({ terms, drelo }: Semesters): FollowedCourse[] {
  const last = lastAnswers.get(terms);
  if (last?.siteCourses === drelo.courses) return last.followed;
  const siteCourses = new Map(drelo.courses.map((course) => [course.id, course]));
  const followed = terms.flatMap((term) => {
    const ofTerm = daysOfTerm(term, siteCourses);
    return term.courses.flatMap(({ id }) => {
      const onSite = siteCourses.get(id);
      if (!isFollowed(onSite)) return [];
      const known = (onSite && monthsOfShortClass(onSite, term)) || ofTerm;
      return { id, term, onSite, ...daysOnSite(known, onSite) };
    });
  });
  lastAnswers.set(terms, { siteCourses: drelo.courses, followed });
  return followed;
}

/** Whether a course is taught on the day: the site lists it, or the student has added it, and it has begun and not ended. */
export const isTaught = ({ onSite, startsOn, endsOn }: DatedCourse, today: string) =>
  startsOn <= today && today <= endsOn && (!onSite || isListed(onSite));

/** A thesis goes on through the holidays, and a library tour forever. */
const isLong = (course: Days) => lengthOf(course) > LONGEST_SEMESTER;

const isHoliday = ({ semester }: YearAndSemester) => semester === 'summer' || semester === 'winter';

/** The courses whose classes take place. */
export function coursesInSession(semesters: Semesters, today: string): FollowedCourse[] {
  const isFree = isHoliday(currentSemesterForDate(new Date(today)));
  return followedCourses(semesters).filter(
    (course) => isTaught(course, today) && !(isFree && isLong(course)),
  );
}

const holdsSemester = (course: DatedCourse, today: string) => isTaught(course, today) && !isLong(course);

/** The same for a course that isn't in the library yet. The site's name for its term may say which semester it is. */
export function holdsSemesterOnSite(onSite: DreloCourse, named: YearAndSemester | undefined, today: string) {
  if (!named && !onSite.termDays && !onSite.days) return false;
  const known = monthsOf(named ?? comingSemester(new Date(today)));
  return holdsSemester({ onSite, ...daysOnSite(known, onSite) }, today);
}

/**
 * The term to show unasked: the latest that has begun. Once its classes are over, the next one takes its place as soon
 * as the student follows a course of it.
 */
export function currentTermId(semesters: Semesters, today: string): string {
  const all = followedCourses(semesters);
  // What the site teaches in the holidays is filed under spring and fall. A class of the student's own mustn't hide it.
  const regular = all.filter(({ term }) => !isHoliday(term));
  const courses = regular.length > 0 ? regular : all;
  const begun = courses.findIndex(({ startsOn }) => startsOn <= today);
  const latest = courses[begun]?.term.id;
  if (latest && courses.some((course) => course.term.id === latest && holdsSemester(course, today)))
    return latest;
  const later = begun < 0 ? courses : courses.slice(0, begun);
  const next = later.findLast(({ term, onSite }) => onSite && term.id !== latest)?.term.id;
  return next ?? latest ?? courses.at(-1)?.term.id ?? comingTermId(semesters, today);
}

/** Once the site's dates are over, the next semester comes, whatever the month. */
function comingTermId(semesters: Semesters, today: string): string {
  const { year, semester } = comingSemester(new Date(today));
  const term = { year, semester };
  const { endsOn } = knownDays(semesters, term);
  if (today <= endsOn) return termKey(term);
  return semester === 'spring' ? `${year}-fall` : `${year + 1}-spring`;
}

/** The term into which go the classes that the student adds. */
export const timetableTermId = (semesters: Semesters, today: string): string =>
  followedCourses(semesters).find((course) => holdsSemester(course, today))?.term.id ??
  comingTermId(semesters, today);

/** Some sites close a course while its exam is still to come. */
const CLOSES_BEFORE_END = 14;

/** Whether the student has left the class before its end. */
const isDropped = ({ onSite, endsOn }: DatedCourse) =>
  (onSite?.leftOn ?? endsOn) < daysAfter(endsOn, -CLOSES_BEFORE_END);

/** Returns the test whether a date still counts: of a class that the student has dropped, nothing is due any more. */
export function datesThatCount(semesters: Semesters, today: string) {
  const dropped = new Set(
    followedCourses(semesters)
      .filter(isDropped)
      .map(({ id }) => id),
  );
  return ({ courseId, date }: Pick<DreloEvent, 'courseId' | 'date'>) =>
    !dropped.has(courseId) || (date !== null && date < today);
}

/**
 * The courses that a term shows. To the current one belongs what other terms still have: a thesis that goes on into it, and
 * whatever has something due.
 */
export function coursesOfTerm(semesters: Semesters, termId: string, today: string): string[] {
  const { drelo } = semesters;
  const courses = followedCourses(semesters);
  const own = courses.filter(({ term }) => term.id === termId);
  const isCurrent = termId === currentTermId(semesters, today);
  const isDue = ({ date, status, completedAt }: DreloEvent) =>
    (date ?? '') >= today && status !== 'cancelled' && !completedAt;
  const due = new Set(isCurrent ? drelo.events.filter(isDue).map(({ courseId }) => courseId) : []);
  const startsOn = (own[0] && knownDays(semesters, own[0].term).startsOn) ?? today;
  const isOpen = (course: FollowedCourse) =>
    isTaught(course, today) ||
    (!isDropped(course) && (due.has(course.id) || (course.startsOn <= today && course.endsOn >= startsOn)));
  const others = courses.filter((course) => isCurrent && course.term.id !== termId && isOpen(course));
  return [...own, ...others].map(({ id }) => id);
}
