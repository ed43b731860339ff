import { appearanceSettingSchema } from '#contracts/settings';
import * as m from '#messages';
import { getLocale, type Locale, text } from '#messages/text';
import { describeActionError } from '../data/errors.ts';
import { normalizeLocale, setLocale } from '../data/locale.ts';
import { chooseAppearance, useAppearance } from '../data/theme.ts';
import { Select } from '../kit/Field.tsx';
import { toast } from '../kit/toast.tsx';
import styles from './settings.module.css';

export const appearanceLabel = text('Appearance', '화면 모드');
const appearanceNames = {
  system: text('System', '시스템 설정'),
  light: m.theme_light,
  dark: m.theme_dark,
};
const appearanceNotSaved = text('Could not save appearance.', '화면 모드를 저장하지 못했어요.');
const languageNotChanged = text('Could not change language.', '언어를 변경하지 못했어요.');

export function AppearanceSetting() {
  const choose = (value: string) =>
    chooseAppearance(appearanceSettingSchema.parse(value)).catch(() => toast.error(appearanceNotSaved()));
  return (
    <Select
      aria-label={appearanceLabel()}
      className={styles.choice}
      value={useAppearance()}
      onChange={(event) => choose(event.target.value)}
    >
      {Object.entries(appearanceNames).map(([appearance, name]) => (
        <option key={appearance} value={appearance}>
          {name()}
        </option>
      ))}
    </Select>
  );
}

interface LanguageSelectProps {
  value: Locale;
  onChange(locale: Locale): void;
  className?: string;
}

/** Each language is named in itself, so that it is found from the other. */
export function LanguageSelect({ onChange, ...props }: LanguageSelectProps) {
  return (
    <Select
      aria-label={m.language_label()}
      onChange={(event) => onChange(normalizeLocale(event.target.value))}
      {...props}
    >
      <option value="en">English</option>
      <option value="ko">한국어</option>
    </Select>
  );
}

export function LanguageSetting({ className = styles.choice }) {
  const choose = (locale: Locale) =>
    setLocale(locale).catch((error) =>
      toast.error(languageNotChanged(), { reason: describeActionError(error) }),
    );
  return <LanguageSelect className={className} value={getLocale()} onChange={choose} />;
}
