import { Check } from 'lucide-react';
import * as m from '#messages';
import styles from './items.module.css';

export function SelectionToggle(props: { title: string; selected: boolean; onToggle: () => void }) {
  const { title, selected, onToggle } = props;
  return (
    <button
      type="button"
      data-library-selection
      aria-pressed={selected}
      aria-label={selected ? m.library_deselect_doc({ title }) : m.library_select_doc({ title })}
      className={styles.toggle}
      onClick={onToggle}
    >
      {selected && <Check size={14} />}
    </button>
  );
}
