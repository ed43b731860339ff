// The plans that end a turn before anything is read.

import { text } from '#messages/text';
import type { AssistantReply } from '../parts.ts';
import {
  type AssistantPlan,
  assistantLimitation,
  isCourseSpecific,
  needsMaterialClarification,
  safetyAnswer,
  uncitedAssistantLimitation,
} from '../plan/index.ts';
import { report } from '../progress.ts';
import { readableCourses } from '../sources/index.ts';
import { clarify, isSelected, type Turn } from '../state.ts';

const cannotDoThat = text('I can’t perform that action from chat.', '이 작업은 채팅에서 수행할 수 없어요.');
const detailUnknown = text(
  'I couldn’t identify the detail needed to answer this request.',
  '이 요청에 필요한 세부 정보를 확인하지 못했어요.',
);
const courseIsOutside = text(
  'The requested course is outside your selection',
  '질문의 수업이 선택한 범위 밖에 있어요',
);
const broadenSelection = text(
  'That request is outside the selected course or file. Use AI Assistant in the sidebar and broaden the course or semester selection.',
  '선택한 범위 밖의 수업 정보는 조회할 수 없어요. AI Assistant에서 학기나 수업 선택을 넓혀 주세요.',
);
const chooseThatCourse = text(
  'Your question is about {requested}, but the selected course is {selected}. Choose the relevant Semester and Course above, or All courses in that semester, then ask again.',
  '질문은 {requested}에 관한 내용인데, 현재 선택한 범위는 {selected}이에요. 위에서 해당 수업의 학기와 수업(또는 그 학기의 모든 수업)을 선택한 뒤 다시 질문해 주세요.',
);
const courseIsUnclear = text(
  'The course needs clarification before reading sources',
  '자료를 읽기 전에 어떤 수업인지 확인이 필요해요',
);
const whichCourse = text(
  'Which course do you mean? Select it above or tell me the course name.',
  '어떤 수업에 관한 질문인가요? 위에서 해당 수업을 선택하거나 수업 이름을 알려 주세요.',
);

/** Returns undefined when the plan may go on. */
export function fixedAnswer(turn: Turn, plan: AssistantPlan): AssistantReply | undefined {
  const { safety, coverage } = plan;
  if (safety === 'de_escalate' || safety === 'decline_harm') return safetyAnswer(safety, turn.locale);
  if (plan.intent === 'unavailable') return uncitedAssistantLimitation(plan.answer, cannotDoThat({}, turn));
  const refusal = checkCourses(turn, plan);
  if (refusal) return refusal;
  if (needsMaterialClarification(plan)) {
    const missing = plan.clarification?.missing ?? (coverage?.kind === 'clarify' ? 'material' : 'detail');
    return clarify(turn, plan, uncitedAssistantLimitation(plan.answer, detailUnknown({}, turn)), missing);
  }
  turn.timing.evidence = plan.evidence;
  return undefined;
}

function checkCourses(turn: Turn, plan: AssistantPlan): AssistantReply | undefined {
  const { courseContext, courseIds = [] } = plan;
  const { relation, referencedCourseIds } = courseContext;
  const isKnown = (id: string) => isSelected(turn, id) || turn.catalogue.some((course) => course.id === id);
  if (!referencedCourseIds.every(isKnown))
    throw new Error('The course context referenced an unknown course identity.');

  const named = isCourseSpecific(plan) ? [...referencedCourseIds, ...courseIds] : [];
  const outside = turn.catalogue.filter(({ id, inSelectedScope }) => !inSelectedScope && named.includes(id));
  turn.timing.courseContext = outside.length ? 'outside_scope' : relation;
  if (outside.length || relation === 'outside_scope') {
    report(turn, 'checking', courseIsOutside);
    const titles = (courses: { title: string }[]) => courses.map(({ title }) => title).join(', ');
    const [requested, selected] = [titles(outside), titles(readableCourses(turn.selection))];
    return assistantLimitation(
      requested && selected ? chooseThatCourse({ requested, selected }, turn) : broadenSelection({}, turn),
    );
  }
  if (relation === 'ambiguous') {
    report(turn, 'checking', courseIsUnclear);
    return clarify(turn, plan, assistantLimitation(whichCourse({}, turn)), 'course');
  }
  if (!courseIds.every((id) => isSelected(turn, id)))
    throw new Error('The plan referenced a course outside the selected scope.');
  return undefined;
}
