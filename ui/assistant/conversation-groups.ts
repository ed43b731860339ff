import { assistantChatKey, type ConversationListEntry } from '#contracts/assistant';

export const CONVERSATION_GROUPS = ['pinned', 'today', 'yesterday', 'earlier'] as const;

export const conversationChatKey = ({ scope, id }: ConversationListEntry) =>
  scope ? assistantChatKey(scope, id) : '';

/** By the computer's own days, not Korea's: it is about when the student sat here. */
export function conversationGroup(
  { pinned, updatedAt = '' }: Partial<Pick<ConversationListEntry, 'pinned' | 'updatedAt'>>,
  now = new Date(),
): (typeof CONVERSATION_GROUPS)[number] {
  if (pinned) return 'pinned';
  const isSince = (daysAgo: number) =>
    new Date(updatedAt) >= new Date(now.getFullYear(), now.getMonth(), now.getDate() - daysAgo);
  if (isSince(0)) return 'today';
  return isSince(1) ? 'yesterday' : 'earlier';
}
