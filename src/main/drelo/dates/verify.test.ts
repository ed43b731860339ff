import { expect, test } from 'vitest';
import type { DreloSource } from '#contracts/drelo';
import { announcement } from '../../../../test/course-records.ts';
import { timeInEvidence, timesInDigits } from './clock-times.ts';
import { isSyllabusFile } from './extract.ts';
import { dateInEvidence } from './quotes.ts';
import type { Candidate } from './schemas.ts';
import { verifyEvents } from './verify.ts';

test.each([
  ['due 3/15', true],
  ['March 15th, 2026', true],
  ['15 Mar', true],
  ['the 15th of March', true],
  ['Midterm 1 - 3/15', true],
  ['1. 3월 15일', true],
  ['2026년 3월 15일', true],
  ['3.15(일)', true],
  ['1. 3. 15.(일)', true],
  ['3월 13일(금), 15일(일) 휴강', true],
  ['3/13(금)~15(일)', true],
  ['no class on March 13 and 15', true],
  ['13–15 March', true],
  ['Mar.15(Sun)', true],
  ['15-Mar', true],
  ['15-Mar-2025', false],
  ['March 3, 15:00', false],
  ['2/3-15', false],
  ['2. 3. 15교시', false],
  ['2. 3. 15:00', false],
  ['15/3', false],
  ['March 15, 2025', false],
  ['2025. 3. 15.', false],
  ['13/15 or 3/150', false],
])('"%s" shows 15 March 2026: %s', (quote, shows) => {
  expect(dateInEvidence('2026-03-15', quote, 2026)).toBe(shows);
});

const everyQuarter = Array.from({ length: 96 }, (_, index) =>
  new Date(index * 900_000).toISOString().slice(11, 16),
);

test.each([
  ['2 pm', ['14:00']],
  ['2:00 p.m.', ['14:00']],
  ['2:00 PM 3:15 PM', ['14:00', '15:15']],
  ['October 20, 2-4pm', ['14:00', '16:00']],
  ['11-1 pm', ['13:00']],
  ['일시:14:00', ['14:00']],
  ['오후 2시 30분', ['14:30']],
  ['오후 2:00', ['14:00']],
  ['오후 14:00', ['14:00']],
  ['오후 2:00~3:15', ['14:00', '15:15']],
  ['오전 11:00 ~ 오후 1:00', ['11:00', '13:00']],
  ['오전 11:00~12:15', ['11:00', '12:15']],
  ['2:00 to 3:15 PM', ['14:00', '15:15']],
  ['12 am', ['00:00']],
  ['10:30 amphitheatre', ['10:30']],
  ['11:00 - 1:00 pm', []],
  ['오전 11:00~1:00', []],
  ['24:00, 14:00 pm', []],
  ['저녁 7시, 밤 11시 45분', ['19:00', '23:45']],
  ['저녁 19시', ['19:00']],
  ['낮 1시 반', ['13:30']],
  ['오후 6시 반드시 참석', ['18:00']],
  ['4.21 PM 7:00~8:30', ['19:00', '20:30']],
  ['2 pm 3:15', ['03:15', '14:00']],
  ['7.30pm', ['19:30']],
  ['정오까지', ['12:00']],
  ['11:00 am - 12 noon', ['11:00', '12:00']],
])('"%s" shows the times %j', (quote, times) => {
  expect(everyQuarter.filter((time) => timeInEvidence(time, timesInDigits(quote)))).toEqual(times);
});

const essay = announcement('Essay', { kind: 'assignment', dueAt: '2026-04-19T15:00:00Z' });
const siteDeadline = { id: 'due:Essay', date: '2026-04-20', time: '00:00' };

/** Each claim quotes the whole of an announcement of its own, the later ones newer. */
function verified(...claims: (Partial<Candidate> & { says: string; source?: Partial<DreloSource> })[]) {
  const sources = claims.map(({ says, source }, index) =>
    announcement(`post ${index}`, { text: says, updatedAt: `2026-04-0${index + 2}T00:00:00Z`, ...source }),
  );
  const events = claims.map(
    ({ says, source: _, ...claim }, index): Candidate => ({
      key: 'midterm',
      sourceId: `post ${index}`,
      title: 'Midterm',
      date: '2026-04-22',
      time: null,
      kind: 'exam',
      status: 'confirmed',
      evidence: says,
      detail: '',
      supersedesSourceId: null,
      ...claim,
    }),
  );
  return verifyEvents({ events }, [essay, ...sources]);
}

const says = 'Midterm: 22 April,\n 14:00-15:15';
const day = { says: 'Midterm: 22 April' };
const timed = { says, time: '14:00' };
const unproven = { status: 'review', date: null };
const conflict = { ...unproven, time: null, detail: expect.stringContaining('conflicting') };
const later = { says: 'The midterm has moved to 29 April', date: '2026-04-29' };
const task = { kind: 'assignment', key: 'essay', title: 'essay ' } as const;

test.each<[string, Parameters<typeof verified>, object[]]>([
  [
    'a proven exam',
    [{ ...timed, evidence: '22 April, 14:00-15:15' }],
    [{ status: 'confirmed', endTime: '15:15' }],
  ],
  ['an invented quote', [{ says, evidence: 'Midterm: 22 April, 16:00' }], []],
  [
    'a quote with other signs than its source',
    [
      {
        says: 'The midterm’s new date: 22\u200b April, 14:00∼15:15',
        evidence: "The midterm's new date: 22 April, 14:00~15:15",
        time: '14:00',
      },
    ],
    [{ status: 'confirmed', endTime: '15:15' }],
  ],
  ['an invented source', [{ says, sourceId: 'nowhere' }], []],
  ['a withdrawn source', [{ says, source: { available: false } }], []],
  ['a quote too short to prove anything', [{ says: 'on 4/22', evidence: '4/22' }], []],
  ['another date', [{ says, date: '2026-04-23' }], [unproven]],
  ["last year's announcement", [{ says, source: { updatedAt: '2025-04-01T00:00:00Z' } }], [unproven]],
  [
    'a January date in a December notice',
    [{ says: 'Report due January 4', date: '2027-01-04', source: { updatedAt: '2026-12-28T00:00:00Z' } }],
    [{ status: 'confirmed', date: '2027-01-04' }],
  ],
  [
    'a spring date in a December notice',
    [{ says: 'Midterm: March 10', date: '2027-03-10', source: { updatedAt: '2026-12-22T00:00:00Z' } }],
    [{ status: 'confirmed', date: '2027-03-10' }],
  ],
  ['30 February', [{ says: 'Midterm: 30 February', date: '2026-02-30' }], [unproven]],
  ['another time', [{ says, time: '02:00' }], [{ status: 'review', date: '2026-04-22', time: null }]],
  ['no date', [{ says, date: null }], [unproven]],
  ['a cancellation without a date', [{ says, date: null, status: 'cancelled' }], [{ status: 'cancelled' }]],
  ['a time that is announced later', [day, timed], [{ status: 'confirmed', time: '14:00' }]],
  ['a reminder without the time', [timed, day], [{ status: 'confirmed', time: '14:00' }]],
  ['a day that one source leaves in doubt', [day, { ...day, status: 'review' }], [{ status: 'confirmed' }]],
  [
    'a time that another source may contradict',
    [timed, { says: '22 April, seven in the evening', time: '19:00' }],
    [{ status: 'review', date: '2026-04-22', time: '14:00' }],
  ],
  ['two times', [timed, { says: '22 April, 16:00', time: '16:00' }], [conflict]],
  ['two dates, and a third voice', [day, later, timed], [conflict]],
  ['a change', [day, { ...later, supersedesSourceId: 'post 0' }], [{ date: '2026-04-29' }]],
  ['a change by an older source', [{ ...later, supersedesSourceId: 'post 1' }, day], [conflict]],
  ['a change that the quote lacks', [later, { ...day, supersedesSourceId: 'post 0' }], [conflict]],
  ["a repeat of the site's deadline", [{ ...task, says: 'Essay: 20 April', date: '2026-04-20' }], []],
  [
    'a change that the site has made already, without its time',
    [{ ...task, says: 'Essay 2 is extended to 20 April', date: '2026-04-20', supersedesSourceId: 'Essay' }],
    [],
  ],
  [
    'a lost time that the announcement states plainly',
    [
      {
        says: 'The midterm will be held on April 22 10:00-11:30.',
        status: 'review',
        source: { title: 'Midterm' },
      },
    ],
    [{ status: 'confirmed', time: '10:00', endTime: '11:30' }],
  ],
  [
    'the same, but tentative',
    [
      {
        says: 'Midterm will be held on April 22 10:00-11:30 (tentative)',
        status: 'review',
        source: { title: 'Midterm' },
      },
    ],
    [{ status: 'review', time: null }],
  ],
])('%s', (_, claims, expected) => {
  expect(verified(...claims)).toMatchObject([siteDeadline, ...expected]);
});

test.each([
  ['과제 마감을 4월 22일로 연기합니다', '2026-04-22', 'confirmed'],
  ['과제 마감을 4월 22일까지 연장합니다', '2026-04-22', 'confirmed'],
  ['Essay deadline EXTENDED to April 22', '2026-04-22', 'confirmed'],
  ['The essay is now due on April 22', '2026-04-22', 'confirmed'],
  ['과제 마감을 4월 22일로 늦춥니다', '2026-04-22', 'confirmed'],
  ['과제 마감을 4월 20일에서 22일로 조정합니다', '2026-04-22', 'confirmed'],
  ['제출 기한이 4월 22일까지로 늘어났습니다', '2026-04-22', 'confirmed'],
  ['You now have until April 22', '2026-04-22', 'confirmed'],
  ['제출일을 4월 18일로 앞당깁니다', '2026-04-18', 'confirmed'],
  ['The essay is postponed until further notice', null, 'review'],
] as const)(`"%s" takes the place of the site's deadline`, (says, date, status) => {
  expect(verified({ ...task, says, date, supersedesSourceId: 'Essay' })).toMatchObject([
    { date, status, supersedesSourceId: 'Essay' },
  ]);
});

test('an hour that the quote leaves in doubt stands beside the deadline of the site', () => {
  const says = 'The essay deadline has changed to April 20, six';
  const claim = { ...task, says, date: '2026-04-20', time: '18:00', supersedesSourceId: 'Essay' };
  expect(verified(claim)).toMatchObject([siteDeadline, { status: 'review', time: null }]);
});

test("a reminder of a moved deadline leaves it in the place of the site's", () => {
  const moved = { ...task, says: 'The essay is extended to 22 April', supersedesSourceId: 'Essay' };
  expect(verified(moved, { ...task, says: 'Essay: 22 April, 14:00', time: '14:00' })).toMatchObject([
    { date: '2026-04-22', time: '14:00', supersedesSourceId: 'Essay' },
  ]);
});

test("a deadline that moves twice is still the site's own", () => {
  const moved = { ...task, says: 'The essay is extended to 22 April', supersedesSourceId: 'Essay' };
  const again = { ...task, says: 'Extended once more, to 25 April', date: '2026-04-25' };
  const expected = [{ date: '2026-04-25', supersedesSourceId: 'Essay' }];
  expect(verified(moved, { ...again, supersedesSourceId: 'post 0' })).toMatchObject(expected);
});

test.each(['강의계획서.pdf'.normalize('NFD'), '2026-1 강의 계획서.pdf', 'Syllabus.docx'])(
  '%s is a syllabus',
  (title) => {
    expect(isSyllabusFile(announcement(title, { kind: 'file' }))).toBe(true);
  },
);
