// How many courses, which, and who teaches them: the app knows, so no model writes the answer.
import { text } from '#messages/text';
import { execute, report } from '../progress.ts';
import { instructorAnswer, readCourseProfiles } from '../sources/index.ts';
import { type Outcome, type Round, resume, type Turn } from '../state.ts';

const readInstructors = text(
  'Read labelled instructor details from saved course sources',
  '저장된 강의 자료에서 담당 교수 항목을 확인했어요',
);
const oneCourse = text(
  'You have {count} saved course in this selection.',
  '선택한 범위에 저장된 수업은 {count}개예요.',
);
const courseCount = text(
  'You have {count} saved courses in this selection.',
  '선택한 범위에 저장된 수업은 {count}개예요.',
);
const notLive = text(
  'Saved in Mivex; courses deselected from sync are excluded. This is not a live enrollment check.',
  'Mivex에 저장된 정보이며, 동기화에서 제외한 수업은 포함하지 않아요. 실시간 수강 내역은 아니에요.',
);

export async function answerFromCourses(turn: Turn, round: Round): Promise<Outcome | undefined> {
  const { plan, facts } = round;
  const { courses } = facts;
  const asksNothingElse =
    round.number === 0 && round.tools.size === 1 && ['personal', 'general'].includes(plan.intent);
  if (!asksNothingElse) return undefined;
  if (plan.appFact === 'course_instructors' && courses.length && !turn.sourceScopes?.length)
    return nameInstructors(turn, round);
  if (!['course_count', 'course_list'].includes(plan.appFact) || facts.count === null) return undefined;

  const paragraphs = [
    (courses.length === 1 ? oneCourse : courseCount)({ count: courses.length }, turn),
    plan.appFact === 'course_list' && courses.map(({ title }) => `- ${title}`).join('\n'),
    notLive({}, turn),
  ];
  return { answer: { text: paragraphs.filter(Boolean).join('\n\n'), citations: [], lastSyncedAt: null } };
}

/** Where the syllabi don't state them plainly, the materials are searched. */
async function nameInstructors(turn: Turn, round: Round): Promise<Outcome> {
  const { courses } = round.facts;
  const profiles = await execute(turn, round, 'read_course_profiles', () =>
    readCourseProfiles(turn.parts, courses, turn.signal),
  );
  const answer = instructorAnswer(profiles, turn.locale);
  if (!answer) {
    const titles = courses.map(({ title }) => title).join('; ');
    const query = `Instructor/professor identity in the course overview or syllabus for ${titles}`;
    return resume(round, { tools: ['search_announcements', 'search_materials'], query });
  }
  report(turn, 'retrieved', readInstructors);
  return { answer };
}
