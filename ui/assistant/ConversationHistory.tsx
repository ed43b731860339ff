import type { ConversationListEntry } from '#contracts/assistant';
import { text } from '#messages/text';
import styles from './assistant.module.css';

const noConversations = text('No conversations yet.', '아직 대화가 없어요.');

interface ConversationHistoryProps {
  /** The `assistantChatKey` of the conversation that is shown. */
  selected: string;
  onNew: () => void;
  onSelect: (entry: ConversationListEntry) => void;
}

export function ConversationHistory(_: ConversationHistoryProps) {
  return <p className={styles.history}>{noConversations()}</p>;
}
