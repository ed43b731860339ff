import { ChevronDown } from 'lucide-react';
import { DropdownMenu, DropdownMenuItem } from './Menu.tsx';
import styles from './Page.module.css';

interface HeadingMenuProps<Option> {
  label: string;
  options: readonly Option[];
  value: Option | undefined;
  /** Shown while there is no value. */
  placeholder?: string;
  onChange: (option: Option) => void;
}

/** The line under a page's title as a choice, such as that of the term. */
export function HeadingMenu<Option extends { id: string; label: string }>(props: HeadingMenuProps<Option>) {
  const { label, options, value, placeholder, onChange } = props;
  const shown = value?.label ?? placeholder;
  const trigger = (
    <button type="button" aria-label={`${label}: ${shown}`} className={styles.headingMenu}>
      {shown}
      <ChevronDown size={14} />
    </button>
  );
  return (
    <DropdownMenu trigger={trigger}>
      {options.map((option) => (
        <DropdownMenuItem key={option.id} checked={option.id === value?.id} onSelect={() => onChange(option)}>
          {option.label}
        </DropdownMenuItem>
      ))}
    </DropdownMenu>
  );
}
