import { lazyRouteComponent } from '@tanstack/react-router';
import { assistantChatKey } from '#contracts/assistant';
import { classes } from '../kit/classes.ts';
import type { AssistantTarget } from './assistant-target.ts';
import styles from './DesktopShell.module.css';

const AssistantPanel = lazyRouteComponent(() => import('../assistant/index.ts'), 'AssistantPanel');
const ConversationHistory = lazyRouteComponent(() => import('../assistant/index.ts'), 'ConversationHistory');

export async function loadAssistant(): Promise<void> {
  await Promise.all([AssistantPanel.preload?.(), ConversationHistory.preload?.()]);
}

export function AssistantSidecar({ target }: { target: AssistantTarget }) {
  const { scope, label, conversationId, title, question } = target.shown;
  return (
    <main className={classes('assistant-sidecar', styles.page)} data-expanded="true">
      <AssistantPanel
        scope={scope}
        label={label}
        initialQuestion={question}
        conversationId={conversationId}
        initialTitle={title}
        onInitialQuestionConsumed={target.forgetQuestion}
        onSelect={target.changeScope}
      />
    </main>
  );
}

export function AssistantHistory({ target }: { target: AssistantTarget }) {
  return (
    <ConversationHistory
      selected={assistantChatKey(target.shown.scope, target.shown.conversationId)}
      onNew={target.startNewAssistantChat}
      onSelect={target.selectAssistantConversation}
    />
  );
}
