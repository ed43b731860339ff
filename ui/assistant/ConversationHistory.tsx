import { SquarePen } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import type { ConversationListEntry } from '#contracts/assistant';
import * as common from '#messages/common';
import { text } from '#messages/text';
import { leaveDeletedConversation } from '../data/active-assistant.ts';
import { type ConversationChange, searchConversations, updateConversation } from '../data/conversations.ts';
import { describeActionError } from '../data/errors.ts';
import { useWindowEvent } from '../data/events.ts';
import { Button } from '../kit/Button.tsx';
import { SearchField } from '../kit/Field.tsx';
import { ConversationHistoryList } from './ConversationHistoryList.tsx';
import { conversationChatKey } from './conversation-groups.ts';
import styles from './history.module.css';

const TYPING_PAUSE_MS = 150;

const chatHistory = text('Chat history', '대화 기록');
const search = text('Search conversations', '대화 검색');
const noMatches = text('No matching conversations.', '검색 결과가 없어요.');
const noConversations = text('Your conversations will appear here.', '첫 대화를 시작해 보세요.');
const chatDeleted = text('Chat deleted.', '대화를 삭제했어요.');

function useConversationSearch(query: string) {
  const [found, setFound] = useState<{ query: string; entries: ConversationListEntry[] }>();
  const [error, setError] = useState('');
  const [reloads, setReloads] = useState(0);
  const reload = () => setReloads((count) => count + 1);
  useWindowEvent('desktop:conversations-changed', reload);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each reload searches again
  useEffect(() => {
    let isCurrent = true;
    const timer = setTimeout(async () => {
      try {
        const entries = await searchConversations(query);
        if (!isCurrent) return;
        setFound({ query, entries });
        setError('');
      } catch (failure) {
        if (isCurrent) setError(describeActionError(failure));
      }
    }, TYPING_PAUSE_MS);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [query, reloads]);

  return { found, error, setError, reload };
}

interface ConversationHistoryProps {
  /** The `assistantChatKey` of the conversation that is shown. */
  selected: string;
  onNew(): void;
  onSelect(entry: ConversationListEntry): void;
}

export function ConversationHistory({ selected, onNew, onSelect }: ConversationHistoryProps) {
  const [query, setQuery] = useState('');
  const { found, error, setError, reload } = useConversationSearch(query);
  const [deleted, setDeleted] = useState<ConversationListEntry>();
  const newButton = useRef<HTMLButtonElement>(null);

  async function update(entry: ConversationListEntry, change: ConversationChange) {
    if (!entry.scope) return;
    const chat = { scope: entry.scope, conversationId: entry.id };
    try {
      await updateConversation(chat, change);
    } catch (failure) {
      return setError(describeActionError(failure));
    }
    if (change.deleted === undefined) return;
    setDeleted(change.deleted ? entry : undefined);
    newButton.current?.focus(); // the button that was used is about to go
    if (!change.deleted) return;
    leaveDeletedConversation(chat);
    if (conversationChatKey(entry) === selected) onNew();
  }

  function showEntries() {
    if (error) return <Remark role="alert" words={error} action={common.retry()} onAction={reload} />;
    if (!found) return <Remark role="status" words={common.loading()} />;
    if (!found.entries.length) return <Remark words={found.query ? noMatches() : noConversations()} />;
    return (
      <ConversationHistoryList
        entries={found.entries}
        selected={selected}
        onSelect={onSelect}
        onUpdate={update}
      />
    );
  }

  return (
    <section className={styles.history} aria-label={chatHistory()}>
      <Button ref={newButton} variant="outline" data-sidebar-entry onClick={() => onNew()}>
        <SquarePen />
        {common.newChat()}
      </Button>
      <SearchField
        className={styles.search}
        label={search()}
        value={query}
        maxLength={200}
        onValueChange={setQuery}
      />
      {showEntries()}
      {deleted && (
        <Remark
          role="status"
          words={chatDeleted()}
          action={common.undoDeletion()}
          onAction={() => update(deleted, { deleted: false })}
        />
      )}
    </section>
  );
}

function Remark(props: { role?: 'alert' | 'status'; words: string; action?: string; onAction?(): void }) {
  return (
    <p className={styles.remark} role={props.role}>
      {props.words}
      {props.action && (
        <Button variant="link" size="xs" onClick={props.onAction}>
          {props.action}
        </Button>
      )}
    </p>
  );
}
