import { History, SquarePen, X } from 'lucide-react';
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react';
import type { AssistantAttachment } from '#contracts/assistant';
import * as common from '#messages/common';
import { text } from '#messages/text';
import { readSelectedConversation, saveSelectedConversation } from '../data/active-assistant.ts';
import { type Chat, listConversations } from '../data/conversations.ts';
import { describeActionError } from '../data/errors.ts';
import { Resource, useResource } from '../data/resource.ts';
import { returnToUnsentChat } from '../data/unsent-questions.ts';
import { Button, IconButton } from '../kit/Button.tsx';
import { Notice } from '../kit/Notice.tsx';
import { ConversationButton } from './ConversationButton.tsx';
import type { OpenDocument } from './open-source.ts';
import { PromptComposer } from './PromptComposer.tsx';
import styles from './panel.module.css';
import { Turns } from './Turns.tsx';
import { useConversation, useOfferedQuestion } from './use-conversation.ts';

const history = text('History', '대화 기록');
const conversations = text('Conversations', '대화 기록');
const closePicker = text('Close picker', '닫기');
const noConversations = text('No saved conversations yet.', '저장된 대화가 없어요.');

interface TutorPanelProps {
  /** Keep it the same object: every answer renders again with another. */
  beside: OpenDocument;
  tutorPage(): number;
  pendingPrompt: string | null;
  onPromptConsumed(): void;
  /** A region that was just captured. */
  attachment: AssistantAttachment | null;
  onAttachmentConsumed(): void;
  captureAction(disabled: boolean): ReactNode;
  captureHint?: string;
  onBeforeSend(): void;
}

/** The chat beside an open document. Another document needs another one (`key`). */
export function TutorPanel(props: TutorPanelProps) {
  const scope = { kind: 'document', id: props.beside.id } as const;
  const [conversationId, setConversationId] = useState(() => readSelectedConversation(scope));
  const [wasChosen, setChosen] = useState(false);

  function choose(id: string | undefined) {
    saveSelectedConversation({ scope, conversationId: id });
    setConversationId(id);
    setChosen(true);
  }

  const chat = { scope, conversationId };
  return <TutorChat key={conversationId} {...props} chat={chat} takesFocus={wasChosen} onChoose={choose} />;
}

function newConversation(shown: Chat): string | undefined {
  const unsent = returnToUnsentChat(shown);
  return unsent ? unsent.conversationId : crypto.randomUUID();
}

interface TutorChatProps extends TutorPanelProps {
  chat: Chat;
  takesFocus: boolean;
  onChoose(conversationId: string | undefined): void;
}

function TutorChat(props: TutorChatProps) {
  const { beside, takesFocus, onChoose } = props;
  const input = useRef<HTMLTextAreaElement>(null);
  const conversation = useConversation(props.chat, input);
  const [isPicking, setPicking] = useState(false);
  const isBusy = conversation.pending !== undefined;

  function showComposer() {
    setPicking(false);
    requestAnimationFrame(() => input.current?.focus());
  }

  useOfferedQuestion(conversation, props.pendingPrompt, () => {
    props.onPromptConsumed();
    // Don't take the focus if the student is writing on the lecture again.
    if (document.activeElement?.closest('[data-tutorial-target="study-document-pane"]')) setPicking(false);
    else showComposer();
  });

  // A region that is captured during an answer waits, since the end of the answer removes the attached one.
  const captured = isBusy ? null : props.attachment;
  const takeCapture = useEffectEvent(({ page, dataUrl }: AssistantAttachment) => {
    conversation.attach({ page, dataUrl });
    props.onAttachmentConsumed();
    showComposer();
  });
  useEffect(() => {
    if (captured) takeCapture(captured);
  }, [captured]);

  useEffect(() => {
    if (takesFocus) input.current?.focus();
  }, [takesFocus]);

  function send() {
    props.onBeforeSend();
    conversation.sendAssistantQuestion(props.tutorPage());
  }

  return (
    <div className={styles.panel}>
      <header>
        <IconButton
          size="icon-sm"
          label={history()}
          aria-expanded={isPicking}
          disabled={isBusy}
          onClick={() => setPicking(!isPicking)}
          onKeyDown={({ key }) => key === 'Escape' && isPicking && showComposer()}
        >
          <History />
        </IconButton>
        <Button
          variant="ghost"
          size="sm"
          disabled={isBusy || !conversation.turns}
          onClick={() => onChoose(newConversation(conversation.chat))}
        >
          <SquarePen />
          {common.newChat()}
        </Button>
      </header>
      {isPicking ? (
        <HistoryPicker chat={conversation.chat} onChoose={onChoose} onClose={showComposer} />
      ) : (
        <>
          <Turns conversation={conversation} beside={beside} input={input} />
          <PromptComposer
            conversation={conversation}
            input={input}
            hint={props.captureHint}
            leadingAction={props.captureAction(isBusy)}
            onSend={send}
          />
        </>
      )}
    </div>
  );
}

function HistoryPicker(props: Pick<TutorChatProps, 'chat' | 'onChoose'> & { onClose(): void }) {
  const { chat, onChoose, onClose } = props;
  const [list] = useState(() => new Resource(() => listConversations(chat.scope)));
  const { value: entries, error } = useResource(list);
  return (
    <section
      className={styles.picker}
      aria-label={conversations()}
      onKeyDown={({ key }) => key === 'Escape' && onClose()}
    >
      <header>
        <h2>{conversations()}</h2>
        <IconButton size="icon-sm" label={closePicker()} onClick={onClose}>
          <X />
        </IconButton>
      </header>
      {error !== undefined && <Notice failed>{describeActionError(error)}</Notice>}
      {entries?.length === 0 && <p>{noConversations()}</p>}
      {entries?.map(({ id, title, label }) => (
        <ConversationButton
          key={id ?? ''}
          title={title}
          label={label}
          current={id === chat.conversationId}
          onClick={() => (id === chat.conversationId ? onClose() : onChoose(id))}
        />
      ))}
    </section>
  );
}
