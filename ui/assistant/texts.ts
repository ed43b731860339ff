import { text } from '#messages/text';

export const newChat = text('New chat', '새 대화');
