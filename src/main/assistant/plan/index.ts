export { discoveryHints, hintTitle, isSampleCut } from './hints.ts';
export { assistantLimitation, uncitedAssistantLimitation } from './limitation.ts';
export { normalizeStandardPlan } from './normalize.ts';
export { type AssistantPrior, historicalEdit, historicalSources, reworded } from './prior-answers.ts';
export { safetyAnswer } from './safety.ts';
export {
  type AssistantPlan,
  type AssistantPlanPart,
  directHeaderSchema,
  isRoutine,
  needsMaterialClarification,
  resolvedCoverage,
  type StandardPlan,
  standardPlanSchema,
  urgentSafetyOf,
} from './schema.ts';
export {
  isAnnotationsOnly,
  isCourseSpecific,
  readsMaterials,
  requestedTools,
  selectedCourseIds,
  takesQuery,
} from './tools.ts';
