// What a plan comes to: which tools it runs, over which courses.
import type { AssistantToolName } from '#core/prompts/assistant/tools';
import type { AssistantPlan } from './schema.ts';

type Tools = ReadonlySet<AssistantToolName>;

export const readsMaterials = (tools: Tools) => tools.has('search_materials') || tools.has('read_pages');

/** When this is true, a coverage only says which files' marks are meant. */
export function isAnnotationsOnly(plan: AssistantPlan): boolean {
  const tools = new Set(plan.tools);
  return tools.has('read_annotations') && !readsMaterials(tools);
}

/** The plan's tools, with those that its intent and evidence call for and the planner left out. */
export function requestedTools(plan: AssistantPlan, hasAttachment: boolean): Tools {
  const { intent, evidence } = plan;
  const tools = new Set(plan.tools);
  const unlessAny = (...defaults: AssistantToolName[]) => {
    if (tools.size === 0) for (const tool of defaults) tools.add(tool);
  };
  const readsContent = () => readsMaterials(tools) || tools.has('read_annotations');

  if (plan.coverage && !isAnnotationsOnly(plan)) tools.add('search_materials');
  if (intent === 'official') unlessAny('read_assignments', 'search_announcements');
  if (intent === 'personal') unlessAny('read_courses', 'read_assignments', 'read_schedule');
  if (intent === 'material' && !readsContent()) tools.add('search_materials');
  if (intent === 'discovery') unlessAny('find_files');
  if (hasAttachment) tools.add('read_pages');
  if (evidence === 'course') unlessAny('read_assignments', 'read_schedule', 'search_announcements');
  if (evidence === 'file' && !readsContent() && !tools.has('find_files')) tools.add('search_materials');
  return tools;
}

/** Whether what a tool finds depends on the query. */
export const takesQuery = (tool: AssistantToolName) =>
  ['search_announcements', 'find_files', 'search_materials', 'read_pages'].includes(tool);

export const isCourseSpecific = (plan: AssistantPlan) =>
  plan.courseContext.relation !== 'not_course_specific' ||
  plan.evidence !== 'none' ||
  plan.tools.length > 0 ||
  Boolean(plan.coverage ?? plan.prior) ||
  ['personal', 'official', 'material', 'discovery'].includes(plan.intent);

/**
 * The courses to read. The question may name fewer: whether one exam clashes is told by the others. An empty list means
 * all selected courses.
 */
export const selectedCourseIds = ({ courseIds, courseContext }: AssistantPlan): string[] => [
  ...new Set(courseIds ?? courseContext.referencedCourseIds),
];
