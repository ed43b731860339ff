import { LOCALE_COOKIE } from '#contracts/build-settings';
import { isStudyLanguage } from '#core/prompts/language';
import { getLocale, type Locale, setLocaleSource, text } from '#messages/text';
import { mivex } from './bridge.ts';
import { leaveConnectDraft, takeConnectDraft } from './connect-draft.ts';
import { forgetFirstFrame } from './first-frame.ts';
import { finishPendingWork, hasLongWork } from './pending-saves.ts';

export const STUDY_LANGUAGES = ['en', 'ko'] as const;

const stillWorking = text(
  'Mivex is still preparing an answer, files or study material. Try again once they are ready.',
  '답변이나 파일, 학습 자료를 아직 준비하는 중이에요. 완료된 뒤 다시 시도해 주세요.',
);

/** The longest life that the browser gives a cookie; every start renews it. */
const cookieLife = 400 * 86_400_000;

export const normalizeLocale = (value: unknown, fallback: Locale = 'en'): Locale =>
  isStudyLanguage(value) ? value : fallback;

const remember = (locale: Locale) =>
  cookieStore.set({ name: LOCALE_COOKIE, value: locale, expires: Date.now() + cookieLife });

/** Only the routes get this cookie, so the page never takes it for a choice of the student's. */
const setRouteLocale = (locale: Locale) =>
  cookieStore.set({ name: LOCALE_COOKIE, value: locale, path: '/api/' });

/** Puts the page, and the host's menu, into the chosen language, or else the system's. */
export async function applyLocale(): Promise<void> {
  const chosen = new RegExp(`(?:^|; )${LOCALE_COOKIE}=([^;]*)`).exec(document.cookie)?.[1];
  const preferred = navigator.languages.map((tag) => tag.slice(0, 2)).find(isStudyLanguage);
  const locale = normalizeLocale(chosen, preferred);
  setLocaleSource(() => locale);
  document.documentElement.lang = locale;
  await Promise.all([
    mivex().setLocale(locale),
    setRouteLocale(locale),
    takeConnectDraft(),
    chosen === locale && remember(locale),
  ]);
}

/** Saves what is pending, then reloads the page, so that every text is produced again. */
export async function setLocale(locale: Locale): Promise<void> {
  if (locale === getLocale()) return;
  if (hasLongWork()) throw new Error(stillWorking());
  await finishPendingWork();
  await remember(locale);
  await leaveConnectDraft();
  forgetFirstFrame();
  location.reload();
}
