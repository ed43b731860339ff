// What the student has chosen for the app itself. A stored value that is damaged gives way to the default.
import { localeSchema } from '#contracts/fields';
import { type Appearance, appearanceSettingSchema } from '#contracts/settings';
import type { Locale } from '#messages/text';
import { type ShortcutBindings, validateShortcutBindings } from '#shared/shortcuts';
import type { LocalDatabase } from './local/database/index.ts';

export function readLocale(database: LocalDatabase, systemLocale: string): Locale {
  const stored = localeSchema.safeParse(database.preference('locale')).data;
  return stored ?? (systemLocale.startsWith('ko') ? 'ko' : 'en');
}

/** Earlier versions kept only the profile's theme. */
export function readAppearance(database: LocalDatabase): Appearance {
  const stored = appearanceSettingSchema.safeParse(database.preference('appearance')).data;
  return stored ?? (database.rows('profiles')[0]?.theme === 'dark' ? 'dark' : 'light');
}

export function readShortcuts(database: LocalDatabase): ShortcutBindings {
  const stored = database.preference('shortcuts') ?? '{}';
  try {
    return validateShortcutBindings(JSON.parse(stored));
  } catch {
    return {};
  }
}
