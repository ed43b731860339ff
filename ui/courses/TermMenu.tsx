import * as m from '#messages';
import { HeadingMenu } from '../kit/HeadingMenu.tsx';

interface TermMenuProps {
  terms: { id: string; label: string }[];
  termId: string;
  onChange: (termId: string) => void;
}

/** The line under a page's title. */
export function TermMenu({ terms, termId, onChange }: TermMenuProps) {
  const shown = terms.find(({ id }) => id === termId) ?? { id: termId, label: termId };
  return (
    <p>
      <HeadingMenu
        label={m.library_semesters()}
        options={terms.includes(shown) ? terms : [shown, ...terms]}
        value={shown}
        onChange={({ id }) => onChange(id)}
      />
    </p>
  );
}
