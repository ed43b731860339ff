import { text } from '#messages/text';
import type { Handlers } from './handlers.ts';

const noAssistant = text('The AI Assistant isn’t available yet.', 'AI 어시스턴트는 아직 사용할 수 없어요.');
const noTutor = text('File Tutor isn’t available yet.', '파일 튜터는 아직 사용할 수 없어요.');

/** Nothing answers questions yet, so there are no conversations either. */
export const assistantHandlers = {
  'assistant:request'(request) {
    if (request.scope?.kind === 'document') throw new Error('Use File Tutor for this document.');
    if (request.action === 'ask') throw new Error(noAssistant({}, { locale: request.locale }));
    return [];
  },
  'tutor:request'(request) {
    if (request.action === 'ask') throw new Error(noTutor({}, { locale: request.locale }));
    return [];
  },
} satisfies Partial<Handlers>;
