import { expect, test } from 'vitest';
import { openLocalBackend } from '../../../../test/local-backend.ts';
import { openSources } from '../../../../test/open-sources.ts';
import { createSourceRegistry } from '../citations/index.ts';
import {
  assistantAnnouncements,
  assistantAppFacts,
  assistantAssignments,
  assistantSchedule,
  filteredSchedule,
} from './index.ts';
import { quotedParagraphs, seoulTimestamp } from './records.ts';

function openSemester() {
  const library = openSources(openLocalBackend());
  const course = library.addCourse('Signals', true);
  return {
    ...library,
    ...library.parts,
    course,
    facts: () => assistantAppFacts(library.parts, library.semester),
  };
}

test('only the ticked courses count, and nothing of the others is handed out', () => {
  const { parts, course, addCourse, addLecture, addRecord, addEvent, facts } = openSemester();
  const dropped = addCourse('Dropped', false);
  addCourse('By hand');
  addLecture(['a'], { course_id: dropped });
  for (const kind of ['assignment', 'announcement'] as const) {
    addEvent(addRecord(dropped, kind, { text: 'Submit the secret task' }), { evidence: 'the secret task' });
  }
  expect(facts()).toMatchObject({
    count: 1,
    courses: [{ id: course }],
    retainedCourses: [{ id: dropped, materialsRetained: true }],
  });
  expect(assistantAppFacts(parts, { kind: 'course', id: dropped })).toMatchObject({
    semester: '2026-fall',
    count: 0,
  });
  expect(assistantAppFacts(parts, { kind: 'folder', id: course })).toMatchObject({
    semester: null,
    count: null,
  });
  const payloads = [
    assistantSchedule(parts, facts()),
    assistantAnnouncements(parts.store, facts(), 'secret'),
  ];
  expect(JSON.stringify(payloads)).not.toContain('secret');
});

test('250 long assignments are all counted, and the first 200 share the room', () => {
  const { store, course, addRecord, facts } = openSemester();
  const submission = { status: 'graded', submittedAt: null, checkedAt: '2026-10-01T00:00:00Z' } as const;
  for (let count = 0; count < 249; count++)
    addRecord(course, 'assignment', { text: 'x'.repeat(2000), submission });
  addRecord(course, 'assignment', { title: 'Dated', text: 'Short', dueAt: '2026-11-04T15:00:00Z' });
  const { assignments, ...totals } = assistantAssignments(store, facts());
  expect(totals).toMatchObject({
    total: 250,
    truncated: true,
    submissionTotals: { submittedOrGraded: 249, unknown: 1 },
  });
  expect(assignments[0]).toMatchObject({
    title: 'Dated',
    descriptionTruncated: false,
    dueAtSeoul: { date: '2026-11-05' },
  });
  expect(assignments.map(({ description }) => description).join('')).toHaveLength(96_000);
  expect(assignments[199]?.description.length).toBeGreaterThan(400);
});

test('the schedule holds the tasks that only a notice names, with the words they were read from', () => {
  const { parts, database, course, addRecord, addEvent, facts } = openSemester();
  const essay = addRecord(course, 'assignment', { title: 'Essay 1' });
  const text = 'Hello all\n\nBring the essay on\n \nFriday.\n\n과제는 월요일까지 제출하세요.';
  const notice = addRecord(course, 'announcement', { text });
  addEvent(essay, { title: 'Essay 1', date: '2026-11-06' });
  addEvent(notice, { title: 'essay: 1', date: '2026-11-06', evidence: 'essay on Friday' });
  addEvent(notice, { title: 'Essay 1', date: '2026-11-09', status: 'review' });
  addEvent(notice, { title: 'Quiz', kind: 'exam' });
  database.mutate('course_meetings', {
    course_id: course,
    day_of_week: 0,
    starts_at: '10:30',
    ends_at: '11:45',
  });

  const schedule = assistantSchedule(parts, facts());
  expect(schedule).toMatchObject({
    assignments: {
      announcementTasks: [{ date: '2026-11-09', extractionStatus: 'review', submissionStatus: 'unknown' }],
      announcementTaskEvidence: [
        { taskPassages: ['Bring the essay on', 'Friday.', '과제는 월요일까지 제출하세요.'] },
      ],
    },
    eventSourceEvidence: [{ description: 'Bring the essay on\n\nFriday.' }],
    eventSourcesIncomplete: true,
    meetings: [{ day: 'Monday', start: '10:30' }],
  });
  expect([...createSourceRegistry({ read_schedule: schedule }).keys()]).toEqual([notice.id, essay.id]);

  const filtered = filteredSchedule(schedule, { from: '2026-02-30', to: '2026-11-08' });
  expect(filtered.events.map(({ date }) => date)).toEqual(['2026-11-06', '2026-11-06', null]);
  expect(filtered.requestedRange).toEqual({ to: '2026-11-08' });
  database.update('courses', course, { in_timetable: false });
  expect(assistantSchedule(parts, facts()).meetings).toEqual([]);
});

test('a doubt about work to hand in is read, however much else the teacher writes', () => {
  const { store, course, addCourse, addRecord, facts } = openSemester();
  const dueAt = '2026-11-04T15:00:00Z';
  const submission = { status: 'graded', submittedAt: null, checkedAt: dueAt } as const;
  addRecord(course, 'assignment', { title: 'Problem set 5: Series', dueAt, submission });
  addRecord(course, 'assignment', { title: 'Problem set 6: Filters', dueAt });
  const text = `Submit the first assignment on paper. ${'x'.repeat(2000)}`;
  for (let count = 0; count < 30; count++) addRecord(course, 'announcement', { text });
  const updatedAt = '2026-11-02T00:00:00Z';
  addRecord(course, 'announcement', { title: 'Problem set 6', updatedAt }); // only a picture
  addRecord(course, 'announcement', { title: 'Problem set 5', text: 'Well done!', updatedAt });
  const doubt = {
    text: 'No class on Monday.\n\nProblem set 6 may be pushed back.',
    updatedAt: '2026-11-03T00:00:00Z',
  };
  const { id } = addRecord(course, 'announcement', doubt);
  addRecord(addCourse('Art', true), 'announcement', doubt);

  const read_assignments = assistantAssignments(store, facts());
  const [first, second] = read_assignments.announcementTaskEvidence;
  expect(first).toMatchObject({ sourceId: id, taskPassages: ['Problem set 6 may be pushed back.'] });
  expect(second?.taskPassages).toEqual([text]);
  expect([...createSourceRegistry({ read_assignments }).keys()]).toContain(id);
});

test('so is one about work whose deadline only a notice tells', () => {
  const { store, course, addRecord, addEvent, facts } = openSemester();
  for (const title of ['과제 5: 트리', '출석']) addRecord(course, 'assignment', { title });
  const notice = addRecord(course, 'announcement', { text: '11월 9일까지 내세요.' });
  addEvent(notice, { title: '과제 5', date: '2026-11-09' });
  addRecord(course, 'announcement', { text: '과제 5는 연기될 수 있습니다.\n\n출석은 다음 주에 확인합니다.' });
  const { announcementTaskEvidence } = assistantAssignments(store, facts());
  expect(announcementTaskEvidence.map(({ taskPassages }) => taskPassages)).toEqual([
    ['과제 5는 연기될 수 있습니다.'],
  ]);
});

test('a rule of the first week is read, also where every later notice names open work', () => {
  const { store, course, addRecord, facts } = openSemester();
  addRecord(course, 'assignment', { title: 'Essay', dueAt: '2026-11-04T15:00:00Z' });
  const rule = 'Homework submitted late loses 10%.';
  const { id } = addRecord(course, 'announcement', { text: rule, updatedAt: '2026-09-01T00:00:00Z' });
  const text = `For your essay, ${'x'.repeat(1000)}`;
  for (let count = 0; count < 40; count++) {
    addRecord(course, 'announcement', { text, updatedAt: '2026-10-01T00:00:00Z' });
  }
  const { announcementTaskEvidence } = assistantAssignments(store, facts());
  expect(announcementTaskEvidence.at(-1)).toMatchObject({ sourceId: id, taskPassages: [rule] });
});

test('notices are taken from each course in turn, the best first, and a long one is cut around its hits', () => {
  const { store, course, addCourse, addRecord, facts } = openSemester();
  const courses = [course, addCourse('B', true), addCourse('C', true)];
  for (const [index, count] of [14, 3, 10].entries()) {
    for (let made = 0; made < count; made++)
      addRecord(courses[index] ?? '', 'announcement', { text: 'The final' });
  }
  const text = `Greetings ${'x '.repeat(9000)}The midterm is in the gymnasium. ${'y '.repeat(9000)}`;
  addRecord(course, 'announcement', { text, updatedAt: '2026-01-01T00:00:00Z' });

  const { announcements, total } = assistantAnnouncements(store, facts(), 'Is the midterm in the gymnasium?');
  expect([
    total,
    ...courses.map((id) => announcements.filter(({ courseId }) => courseId === id).length),
  ]).toEqual([28, 11, 3, 10]);
  expect(announcements[0]?.text).toMatch(/^Greetings [x ]+\n\[…\]\n[x ]+The midterm is in the gymnasium/);
  expect(announcements[0]?.text).toHaveLength(12_000);

  const others = courses.slice(1).map((id) => addRecord(id, 'syllabus', { text: 'Late work loses a mark.' }));
  const readTo = assistantAnnouncements(store, facts(), 'Which final?').announcements.slice(0, 12);
  expect(readTo.map(({ sourceId }) => sourceId)).toEqual(expect.arrayContaining(others.map(({ id }) => id)));

  addRecord(course, 'announcement', { text: '다음 주 휴강', updatedAt: '2026-01-01T00:00:00Z' });
  expect(assistantAnnouncements(store, facts(), '휴강은 언제?').announcements[0]?.text).toBe('다음 주 휴강');
});

test.each([
  ['2025-03-04T15:00:00Z', '2025-03-05 00:00:00'],
  ['2025-03-04T15:00:00.999+09:00', '2025-03-04 15:00:00'],
  ['2025-02-29T10:00Z', null],
  ['2025-03-04T24:00Z', null],
  ['2025-03-04T15:00:00', null],
  ['2025-03-04T15:00+99:00', null],
])('%s is %s in Seoul', (value, local) => {
  const found = seoulTimestamp(value);
  expect(found && `${found.date} ${found.time}`).toBe(local);
});

test('a quote of five letters proves nothing', () => {
  expect(quotedParagraphs('Exams\n\nHomework', ['Exams', 'Homework'])).toEqual(['Homework']);
});
