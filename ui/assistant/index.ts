export { AssistantPanel } from './AssistantPanel.tsx';
export { ConversationHistory } from './ConversationHistory.tsx';
export { TutorPanel } from './TutorPanel.tsx';
