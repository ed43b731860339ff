import { draftsSchema } from '#contracts/bridge';
import type { ConnectDraft } from '#contracts/drelo';
import type { Host } from '../host.ts';
import { storedJson } from '../local/checked.ts';
import { refreshMenu } from '../menu.ts';
import { readAppearance, readShortcuts } from '../preferences.ts';
import type { Handlers } from './handlers.ts';

export function settingsHandlers(host: Host) {
  const { database, desktop } = host;
  let connectDraft: ConnectDraft | undefined;
  return {
    'app:shortcuts': () => readShortcuts(database),
    'app:set-shortcuts'(bindings) {
      database.setPreference('shortcuts', JSON.stringify(bindings));
      refreshMenu(host);
      return bindings;
    },
    'app:shortcut-recording': (recording) => refreshMenu(host, recording),
    'app:set-locale'(locale) {
      // The page says it at every start, which a full disk must not stop.
      if (database.preference('locale') !== locale) database.setPreference('locale', locale);
      refreshMenu(host);
      host.notifications.refresh();
    },
    'app:connect-draft'(draft) {
      const before = connectDraft;
      connectDraft = draft;
      return before;
    },
    'app:drafts': () => storedJson(draftsSchema, database.preference('drafts')),
    'app:keep-drafts': (drafts) => database.setPreference('drafts', JSON.stringify(drafts)),
    'app:appearance': () => readAppearance(database),
    'app:set-appearance'(appearance) {
      database.setPreference('appearance', appearance);
      desktop.setTheme(appearance);
    },
  } satisfies Partial<Handlers>;
}
