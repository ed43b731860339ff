/*
 * Answers the active account's models from memory and renews them through the model API.
 * listModels serves a list while it is fresh, and otherwise starts one renewal that concurrent
 * callers share. renew records the outcome in the catalog it was given, and fetchModels throws
 * instead of returning a list once the account has changed.
 */
import * as z from 'zod';
import { Failure } from '#contracts/failures';
import { providerError } from '#contracts/model-failures';
import type { ChatGPTModel } from '#contracts/settings';
import { readBoundedJson } from '../bounded-body.ts';
import type { ChatGPTAuth } from './auth.ts';
import { askModelApi } from './model-api.ts';

const freshMs = 5 * 60_000;
/**
 * After a failed renewal, the old list is served this long before the next attempt.
 */
const retryMs = 30_000;
const answerLimit = 5 * 2 ** 20;

/**
 * Entries stay unknown here, so that a malformed one is skipped later instead of failing the whole
 * list.
 */
const answerSchema = z.object({ models: z.array(z.unknown()) });
const listedSchema = z.object({ visibility: z.literal('list'), slug: z.string(), display_name: z.string() });

interface Catalog {
  accountId: string;
  expires: number;
  models?: ChatGPTModel[];
  pending?: Promise<ChatGPTModel[]>;
}

const modelCatalogs = new WeakMap<ChatGPTAuth, Catalog>();

/** The active account's models. A stale list is answered at once and renewed behind the caller's back. */
export async function listModels(auth: ChatGPTAuth, { refresh = false } = {}): Promise<ChatGPTModel[]> {
  const catalog = catalogOf(auth);
  const known = refresh ? undefined : catalog.models;
  if (known && Date.now() < catalog.expires) return known;
  catalog.pending ??= renew(auth, catalog);
  if (!known) return catalog.pending;
  // No one awaits this renewal, so without a handler its failure would be an unhandled rejection.
  catalog.pending.catch(() => {});
  return known;
}

/** The preference that holds the model chosen for an account. */
export const modelPreference = (accountId: string) => `model:${accountId}`;

function catalogOf(auth: ChatGPTAuth): Catalog {
  const accountId = auth.vault.active().id;
  const kept = modelCatalogs.get(auth);
  // A switch of account begins an empty catalog, so the next caller waits for a request.
  const catalog = kept?.accountId === accountId ? kept : { accountId, expires: 0 };
  modelCatalogs.set(auth, catalog);
  return catalog;
}

async function renew(auth: ChatGPTAuth, catalog: Catalog): Promise<ChatGPTModel[]> {
  try {
    catalog.models = await fetchModels(auth, catalog);
    catalog.expires = Date.now() + freshMs;
    return catalog.models;
  } catch (error) {
    catalog.expires = Date.now() + retryMs;
    throw error;
  } finally {
    // Cleared after a failure too, or later callers would be handed the same rejected promise.
    catalog.pending = undefined;
  }
}

async function fetchModels(auth: ChatGPTAuth, catalog: Catalog): Promise<ChatGPTModel[]> {
  // The id alone would not do: after a switch away and back, another catalog may have taken this
  // one's place.
  const requireSameAccount = () => {
    if (auth.vault.state.activeId === catalog.accountId && modelCatalogs.get(auth) === catalog) return;
    throw new Failure('accountChanged');
  };
  const token = await auth.accessToken();
  requireSameAccount();
  const answer = await askModelApi(auth, '/models', { token, signal: AbortSignal.timeout(30_000) });
  if (!answer.ok) {
    answer.body?.cancel().catch(() => {});
    if (answer.status === 401) auth.refuse(token);
    throw providerError(answer.status);
  }
  const list = answerSchema.safeParse(await readBoundedJson(answer, answerLimit));
  if (!list.success) throw new Failure('modelsNotListed');
  requireSameAccount();
  return list.data.models.flatMap((entry) => {
    const { data: model } = listedSchema.safeParse(entry);
    return model ? [{ id: model.slug, name: model.display_name }] : [];
  });
}
