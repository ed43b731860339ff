import { useSyncExternalStore } from 'react';
import type { Appearance } from '#contracts/settings';
import { mivex } from './bridge.ts';
import { flushPendingSaves } from './pending-saves.ts';
import { Resource } from './resource.ts';
import { callLocalService } from './services.ts';

const appearance = new Resource(() => mivex().getAppearance());
const systemDark = matchMedia('(prefers-color-scheme: dark)');
const saveThemePreference = callLocalService('lib/theme:saveThemePreference');

const currentAppearance = () => appearance.state().value ?? 'system';

function paint(): void {
  const chosen = currentAppearance();
  const isDark = chosen === 'system' ? systemDark.matches : chosen === 'dark';
  const root = document.documentElement;
  root.classList.toggle('dark', isDark);
  root.classList.toggle('light', !isDark);
  // Every colour changes at once, instead of each fading at its own pace.
  for (const animation of document.getAnimations())
    if (animation instanceof CSSTransition) animation.finish();
}

/** Keeps the page in the chosen appearance from now on; settles once the stored one is shown. */
export async function followAppearance(): Promise<void> {
  paint();
  systemDark.addEventListener('change', paint);
  appearance.subscribe(paint);
  await appearance.load();
}

export const useAppearance = (): Appearance => useSyncExternalStore(appearance.subscribe, currentAppearance);

/** Saves what is pending first; nothing changes unless the host has stored the choice. */
export async function chooseAppearance(chosen: Appearance): Promise<void> {
  await flushPendingSaves();
  await mivex().setAppearance(chosen);
  appearance.set(chosen);
}

async function setTheme(theme: 'light' | 'dark'): Promise<void> {
  await chooseAppearance(theme);
  // The appearance rules; the profile's theme only stands in where none is stored.
  await Promise.allSettled([saveThemePreference({ data: { theme } })]);
}

export const useThemePreference = () => ({ theme: useAppearance(), setTheme });
