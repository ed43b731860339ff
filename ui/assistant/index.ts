export { AssistantPanel } from './AssistantPanel.tsx';
export { ConversationHistory } from './ConversationHistory.tsx';
