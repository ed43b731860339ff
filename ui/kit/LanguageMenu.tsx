import { ChevronDown } from 'lucide-react';
import * as m from '#messages';
import { getLocale } from '#messages/text';
import { describeActionError } from '../data/errors.ts';
import { STUDY_LANGUAGES, setLocale } from '../data/locale.ts';
import { Button } from './Button.tsx';
import { DropdownMenu, DropdownMenuItem } from './Menu.tsx';
import { toast } from './toast.tsx';

const languages = {
  en: { mark: 'EN', name: m.language_en },
  ko: { mark: '한', name: m.language_ko },
};

export function LanguageMenu({ className }: { className?: string }) {
  const { mark, name } = languages[getLocale()];
  const trigger = (
    <Button
      variant="outline"
      size="sm"
      className={className}
      aria-label={`${m.language_label()}: ${name()}`}
      title={name()}
    >
      {mark}
      <ChevronDown size={14} />
    </Button>
  );
  return (
    <DropdownMenu trigger={trigger} align="end">
      {STUDY_LANGUAGES.map((locale) => (
        <DropdownMenuItem
          key={locale}
          checked={locale === getLocale()}
          onSelect={() =>
            setLocale(locale).catch((error) =>
              toast.error(m.editor_save_err(), { reason: describeActionError(error) }),
            )
          }
        >
          {languages[locale].name()}
        </DropdownMenuItem>
      ))}
    </DropdownMenu>
  );
}
