import { type RequestContext, requestContext } from '../local/request-context.ts';
import { prepareAIContext } from './account.ts';
import type { ModelParts } from './options.ts';

export type ModelUse = Pick<RequestContext, 'signal' | 'locale' | 'accountId'>;

/** Runs the action in a context that has a model: the current one if it fits, else one of its own. */
export async function withModel<Result>(parts: ModelParts, use: ModelUse, action: () => Promise<Result>) {
  const current = requestContext.getStore();
  const fits =
    current?.model &&
    current.signal === use.signal &&
    current.locale === use.locale &&
    (!use.accountId || current.accountId === use.accountId);
  if (fits) return action();
  const context: RequestContext = { ...use, sourceTime: new Date().toISOString() };
  await prepareAIContext(parts, context);
  return requestContext.run(context, action);
}
