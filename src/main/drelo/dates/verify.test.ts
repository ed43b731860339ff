import { expect, test } from 'vitest';
import type { DreloSource } from '#contracts/drelo';
import { announcement } from '../../../../test/course-records.ts';
import { timeInEvidence, timesInDigits } from './clock-times.ts';
import { isSyllabusFile } from './extract.ts';
import { nearbyDays } from './nearby-days.ts';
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
  ['3월 13, 15, 20일', true],
  ['13–15 March', true],
  ['moved from March 10 to the 15th', true],
  ['Mar.15(Sun)', true],
  ['15-Mar', true],
  ['3월 15일 휴강, 보강은 2027년 1월 8일', true],
  ['March 15 instead of January 8, 2027', true],
  ['2025년 시험은 3월 15일', false],
  ['May 3-15, 3-15 May', false],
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

test.each([
  ['due by the 21st', ['04-21']],
  ['on the 14th', ['05-14']],
  ['13일 일요일 아니고 21일 화요일', ['05-13|04-19', '04-21']],
  ['by Sunday night', ['04-19']],
  ['Friday, 5 pm', ['04-17']],
  ['this Friday', ['04-17']],
  ['next Friday', ['04-17|04-24']],
  ['next Monday', ['04-20']],
  ['Tuesday next week', ['04-21']],
  ['next week on Thursday', ['04-23']],
  ['next Monday, Wednesday and Friday', ['04-20', '04-22', '04-24']],
  ['Wednesday the 22nd', ['04-22']],
  ['내일까지, 모레부터', ['04-17', '04-18']],
  ['이번주 금요일', ['04-17']],
  ['다음 주 금요일', ['04-24']],
  ['다음주 월요일부터 금요일까지', ['04-20', '04-24']],
  ['다음 주 월·수 휴강', ['04-20', '04-22']],
  ['차주 화요일', ['04-21']],
  ['오는 금요일(17일)', ['04-17']],
  ['28일(화) 수업', ['04-28']],
  ['28(화)까지', ['04-28']],
  ['다음 달 3일', ['05-03']],
  ['이달 28일', ['04-28']],
  ['every Friday, last Friday, 매주 금요일, 3일 동안, 2일 전까지', []],
  ['Wednesday, April 22 and 4월 22일(수)', []],
  ['Wed. 4/22, Wednesday the 22nd of April, 수요일(4월 22일)', []],
  ['due Fri 5 pm', ['04-17']],
  ['on the 3rd floor, the 2nd paper', []],
])('on Thursday, 16 April, "%s" means %j', (quote, dates) => {
  const found = nearbyDays(quote, '2026-04-16', 2026).map((day) => day.dates.map((date) => date.slice(5)));
  expect(found.map((each) => each.join('|'))).toEqual(dates);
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
  ['2 pm 3:15', ['14:00', '15:15']],
  ['2:00-3:15', ['14:00', '15:15']],
  ['6:00-7:30', ['18:00', '19:30']],
  ['11:30–1:00', ['11:30', '13:00']],
  ['02:00', ['02:00']],
  ['3시부터 3시간', ['15:00']],
  ['새벽 3시, 아침 6시 반', ['03:00', '06:30']],
  ['6:30 in the morning', ['06:30']],
  ['밤 12시까지', []],
  ['12:00 midnight', []],
  ['7.30pm', ['19:30']],
  ['정오까지', ['12:00']],
  ['11:00 am - 12 noon', ['11:00', '12:00']],
  ['June 11, 1–2:15', ['13:00', '14:15']],
  ['on April 24, from 10 to 4', ['10:00', '16:00']],
  ['on June 11 between 1 and 5', ['13:00', '17:00']],
  ['between 2 and 4 pm', ['14:00', '16:00']],
  ['we start at 3', ['15:00']],
  ['We begin at 9.', ['09:00']],
  ['Sunday night, 11:45', ['23:45']],
  ['Quiz 2 - 10:30', ['10:30']],
])('"%s" shows the times %j', (quote, times) => {
  expect(everyQuarter.filter((time) => timeInEvidence(time, timesInDigits(quote)))).toEqual(times);
});

const says = 'Midterm: 22 April,\n 14:00-15:15';
const timed = { says, time: '14:00' };
const unproven = { status: 'review', date: null };

test.each<[string, Partial<Candidate> & { says: string; source?: Partial<DreloSource> }, object[]]>([
  [
    'a proven exam',
    { ...timed, evidence: '22 April, 14:00-15:15' },
    [{ status: 'confirmed', time: '14:00', endTime: '15:15' }],
  ],
  ['an invented quote', { says, evidence: 'Midterm: 22 April, 16:00' }, []],
  [
    'a quote with other signs than its source',
    {
      says: 'The midterm’s new date: 22\u200b April, 14:00∼15:15',
      evidence: "The midterm's new date: 22 April, 14:00~15:15",
      time: '14:00',
    },
    [{ status: 'confirmed', endTime: '15:15' }],
  ],
  ['an invented source', { says, sourceId: 'nowhere' }, []],
  ['a withdrawn source', { says, source: { available: false } }, []],
  ['a quote too short to prove anything', { says: 'on 4/22', evidence: '4/22' }, []],
  ['another date', { says, date: '2026-04-23' }, [unproven]],
  ["last year's announcement", { says, source: { updatedAt: '2025-04-01T00:00:00Z' } }, [unproven]],
  [
    'a January date in a December notice',
    { says: 'Report due January 4', date: '2027-01-04', source: { updatedAt: '2026-12-28T00:00:00Z' } },
    [{ status: 'confirmed', date: '2027-01-04' }],
  ],
  [
    'a spring date in a December notice',
    { says: 'Midterm: March 10', date: '2027-03-10', source: { updatedAt: '2026-12-22T00:00:00Z' } },
    [{ status: 'confirmed', date: '2027-03-10' }],
  ],
  ['30 February', { says: 'Midterm: 30 February', date: '2026-02-30' }, [unproven]],
  ['another time', { says, time: '02:00' }, [{ status: 'review', date: '2026-04-22', time: null }]],
  ['no date', { says, date: null }, [unproven]],
  ['a cancellation without a date', { says, date: null, status: 'cancelled' }, [{ status: 'cancelled' }]],
  [
    'a lost time that the announcement states plainly',
    {
      says: 'The midterm will be held on April 22 10:00-11:30.',
      status: 'review',
      source: { title: 'Midterm' },
    },
    [{ status: 'confirmed', time: '10:00', endTime: '11:30' }],
  ],
  [
    'the same, but tentative',
    {
      says: 'Midterm will be held on April 22 10:00-11:30 (tentative)',
      status: 'review',
      source: { title: 'Midterm' },
    },
    [{ status: 'review', time: null }],
  ],
])('%s', (_, { says, source, ...claim }, expected) => {
  const candidate: Candidate = {
    key: 'midterm',
    sourceId: 'post',
    title: 'Midterm',
    date: '2026-04-22',
    time: null,
    kind: 'exam',
    status: 'confirmed',
    evidence: says,
    detail: '',
    supersedesSourceId: null,
    ...claim,
  };
  const events = verifyEvents({ events: [candidate] }, [announcement('post', { text: says, ...source })]);
  expect(events).toMatchObject(expected);
});

test.each(['강의계획서.pdf'.normalize('NFD'), '2026-1 강의 계획서.pdf', 'Syllabus.docx'])(
  '%s is a syllabus',
  (title) => {
    expect(isSyllabusFile(announcement(title, { kind: 'file' }))).toBe(true);
  },
);
