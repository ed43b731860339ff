// A strict schema makes the planner write every member, so it fills controls that it doesn't mean with blanks.
import * as z from 'zod';
import { type JsonSchema, restoreOptionalNulls } from '../../model/index.ts';
import { standardPlanSchema } from './schema.ts';

type Members = Record<string, unknown>;

/** Built with the first plan: building it at import would slow the program's start. */
let wireSchema: JsonSchema | undefined;
function standardPlanWireSchema(): JsonSchema {
  wireSchema ??= z.toJSONSchema(standardPlanSchema, { io: 'input' }) as JsonSchema;
  return wireSchema;
}

const isObject = (value: unknown): value is Members =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
const isAbsent = (value: unknown) => value === undefined || value === null;
const isEmpty = (value: unknown) =>
  isAbsent(value) || value === '' || (Array.isArray(value) && !value.length);
const isWritten = (value: unknown) => typeof value === 'string' && value.trim() !== '';
const hasItems = (value: unknown) => Array.isArray(value) && value.length > 0;
const isOneOf = (value: unknown, ...choices: unknown[]) => choices.includes(value);

function normalizePrior({ prior, answer, evidence, parts }: Members): unknown {
  if (!isObject(prior) || isWritten(prior.turnId)) return prior ?? undefined;
  const standsAlone =
    answer === undefined || isWritten(answer) || isOneOf(evidence, 'course', 'file') || hasItems(parts);
  const isBlank =
    isEmpty(prior.turnId) &&
    isEmpty(prior.citationNumbers) &&
    (isEmpty(prior.kind) || isOneOf(prior.kind, 'none', 'source', 'edit'));
  return standsAlone || isBlank ? undefined : prior;
}

function normalizeCoverage({ coverage, intent }: Members): unknown {
  if (!isObject(coverage)) return coverage ?? undefined;
  const { kind, ...details } = coverage;
  if (kind === 'clarify' && isOneOf(intent, 'official', 'personal')) return undefined;
  if ((isEmpty(kind) || kind === 'none') && Object.values(details).every(isEmpty)) return undefined;
  const isLeftOpen = (name: string) =>
    isOneOf(name, 'titleFilter', 'printedPage', 'sourceIds', 'count', 'topic') && isEmpty(coverage[name]);
  return Object.fromEntries(Object.entries(coverage).filter(([name]) => !isLeftOpen(name)));
}

/** Whether the answer comes from somewhere else than this plan. */
const isAnsweredLater = ({ coverage, prior, evidence, intent, safety, tools, parts }: Members) =>
  coverage !== undefined ||
  prior !== undefined ||
  isOneOf(evidence, 'course', 'file') ||
  isOneOf(intent, 'clarification', 'unavailable') ||
  (typeof safety === 'string' && safety !== 'routine') ||
  hasItems(tools) ||
  hasItems(parts);

function normalizeAssistantPlan(value: unknown, isDependent = false): unknown {
  if (!isObject(value)) return value;
  const plan: Members = { ...value, prior: normalizePrior(value), coverage: normalizeCoverage(value) };
  if (plan.prior === undefined) delete plan.prior;
  if (plan.coverage === undefined) delete plan.coverage;
  if (isAbsent(plan.answer) && (isDependent || isAnsweredLater(plan))) plan.answer = '';
  if (Array.isArray(plan.parts)) {
    plan.parts = plan.parts.map((part) =>
      isObject(part) ? { ...part, plan: normalizeAssistantPlan(part.plan, hasItems(part.dependsOn)) } : part,
    );
  }
  return plan;
}

/** Never fails. Whatever is still wrong is refused by the schema check that follows. */
export const normalizeStandardPlan = (value: unknown) =>
  restoreOptionalNulls(normalizeAssistantPlan(value), standardPlanWireSchema());
