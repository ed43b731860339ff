import { ChevronDown } from 'lucide-react';
import { DropdownMenu, DropdownMenuItem } from './Menu.tsx';
import styles from './Page.module.css';

interface HeadingMenuProps {
  label: string;
  options: readonly { id: string; label: string }[];
  value: string | undefined;
  /** Shown while the value is none of the options. */
  placeholder?: string;
  onChange: (id: string) => void;
}

/** The line under a page's title as a choice, such as that of the term. */
export function HeadingMenu({ label, options, value, placeholder, onChange }: HeadingMenuProps) {
  const shown = options.find(({ id }) => id === value)?.label ?? placeholder;
  const trigger = (
    <button type="button" aria-label={`${label}: ${shown}`} className={styles.headingMenu}>
      {shown}
      <ChevronDown size={14} />
    </button>
  );
  return (
    <DropdownMenu trigger={trigger}>
      {options.map(({ id, label }) => (
        <DropdownMenuItem key={id} checked={id === value} onSelect={() => onChange(id)}>
          {label}
        </DropdownMenuItem>
      ))}
    </DropdownMenu>
  );
}
