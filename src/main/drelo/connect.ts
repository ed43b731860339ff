// The site and the account from which the library comes. Both outlive the token.
import { DRELO_ORIGIN } from '#contracts/build-settings';
import { dreloSiteUrlSchema } from '#contracts/drelo';
import { Failure, type FailureCode } from '#contracts/failures';
import { abortable } from '#shared/abortable';
import type { LocalDatabase } from '../local/database/index.ts';
import { DreloClient, PROFILE, type RemoteItem, withTimeLimit } from './client.ts';
import { listEnrolments, registerCourses } from './enrolments.ts';
import { connectionFailure, needsNewKey, shownHost } from './errors.ts';
import { firstText } from './source.ts';
import type { DreloStore } from './store.ts';
import type { DreloToken } from './token.ts';

const CONNECT_MS = 60_000;
const LONGEST_WAIT_S = 5;

/** Those of past terms too. */
const ALL_COURSES =
  '/api/v1/courses?enrollment_type=student&state[]=available&state[]=completed&per_page=100';

const SITE = 'drelo-site-url';
const ACCOUNT_ID = 'drelo-account-id';
const ACCOUNT_NAME = 'drelo-account-name';

interface Parts {
  store: DreloStore;
  token: DreloToken;
  fetch: typeof globalThis.fetch;
}

interface Connection {
  token: string;
  remember: boolean;
  site: string;
}

/** Undefined when what is stored is damaged. */
export const storedSite = (database: LocalDatabase): string | undefined =>
  dreloSiteUrlSchema.safeParse(database.preference(SITE) ?? DRELO_ORIGIN).data;

export const accountName = (database: LocalDatabase): string | null =>
  database.preference(ACCOUNT_NAME) ?? null;

/**
 * A failed connection or a damaged setting can leave a token without its site. It could then be sent to the
 * wrong one.
 */
export function dropUnboundToken({ store: { database }, token }: Pick<Parts, 'store' | 'token'>): void {
  if (!database.preference(ACCOUNT_ID) || !storedSite(database)) token.remove();
}

/** Takes a new token if it belongs to the site and account of what is stored, or if nothing is. */
export async function connectSite(parts: Parts, given: Connection, lifetime: AbortSignal): Promise<void> {
  const { store, token } = parts;
  const { database } = store;
  if (/[^ -~]/.test(given.token)) throw new Failure('keyMiscopied');
  const client = new DreloClient(
    given.token,
    withTimeLimit(lifetime, CONNECT_MS),
    parts.fetch,
    given.site,
    LONGEST_WAIT_S,
  );
  const { profile, enrolments } = await readAccount(client, store);
  if (given.remember) await abortable(token.prepareSave(), lifetime);
  try {
    database.durably(() => {
      registerCourses(store, enrolments, given.site);
      database.setPreference(ACCOUNT_ID, String(profile.id));
      database.setPreference(ACCOUNT_NAME, firstText(profile.name, 'TARVEL Drelo'));
      token.save(given.token, given.remember);
      database.setPreference(SITE, given.site);
    });
  } finally {
    dropUnboundToken(parts);
  }
}

async function readAccount(client: DreloClient, store: DreloStore) {
  const site = client.origin;
  const boundAccount = store.database.preference(ACCOUNT_ID);
  const boundSite = boundAccount && storedSite(store.database);
  const isOtherSite = boundSite && site !== boundSite;
  const otherSite = () => new Failure('otherDreloSite', { detail: shownHost(boundSite ?? site) });
  const atSite = <Value>(answer: Promise<Value>, otherwise: FailureCode) =>
    answer.catch((error) => {
      throw isOtherSite && needsNewKey(error) ? otherSite() : connectionFailure(error, site, otherwise);
    });
  const isKnown = site === boundSite || site === DRELO_ORIGIN;
  const profile = await atSite(client.json(PROFILE), isKnown ? 'siteBusy' : 'siteWithoutCanvas');
  if (!Number.isSafeInteger(profile.id)) throw new Failure('dreloWithoutProfile');
  const isOtherAccount = boundAccount && boundAccount !== String(profile.id);
  if (isOtherAccount && !isOtherSite) {
    throw new Failure('otherDreloAccount', {
      message:
        'These course materials belong to a different Drelo account. Reconnect the original account to keep its sources separate.',
    });
  }
  const enrolments = await atSite(listEnrolments(client), 'siteWithoutCourses');
  // One site may have several addresses, and may move. Between two terms, it lists only new courses as active.
  const isSameSite = async () =>
    !isOtherAccount &&
    (isFamiliar(store, enrolments) ||
      isFamiliar(store, await atSite(client.list(ALL_COURSES), 'siteWithoutCourses')));
  if (isOtherSite && !(await isSameSite())) throw otherSite();
  return { profile, enrolments };
}

/**
 * Whether these courses are the student's own. Another site may number its accounts and courses alike, but it names
 * them otherwise. Of a course that is closed by date, a site tells nothing but the number: one of those may be chance.
 */
function isFamiliar(store: DreloStore, listed: RemoteItem[]): boolean {
  const titles = new Map(store.courses().map(({ remoteId, title }) => [remoteId, title]));
  const known = listed.filter(({ id }) => titles.has(id));
  const named = known.filter(({ name }) => firstText(name).trim());
  const alike = named.filter(({ id, name }) => firstText(name).trim() === titles.get(id));
  return named.length > 0 ? alike.length > named.length / 2 : known.length > 1;
}
