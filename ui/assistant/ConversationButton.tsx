import type { ComponentProps } from 'react';
import styles from './history.module.css';

interface ConversationButtonProps extends ComponentProps<'button'> {
  title: string;
  /** What the conversation is about. */
  label?: string;
  current: boolean;
}

export function ConversationButton({ label, current, ...button }: ConversationButtonProps) {
  return (
    <button type="button" className={styles.conversation} aria-current={current || undefined} {...button}>
      <span>{button.title}</span>
      {label && <small>{label}</small>}
    </button>
  );
}
