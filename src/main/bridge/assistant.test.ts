import { expect, onTestFinished, test, vi } from 'vitest';
import { Failure } from '#contracts/failures';
import { StructuredOutputError } from '#contracts/model-failures';
import { openScriptedModel } from '../../../test/open-scripted-model.ts';
import { Assistant, CitationValidationError } from '../assistant/index.ts';
import type { AssistantQuestion } from '../assistant/parts.ts';
import type { Host } from '../host.ts';
import { Requests } from '../local/request-context.ts';
import { assistantHandlers } from './assistant.ts';

/** Asks in Korean; `work` stands for the turn. */
async function ask(work: (question: AssistantQuestion, requests: Requests) => void) {
  const { parts, semester } = await openScriptedModel();
  const requests = new Requests({ work: { begin: () => () => {} }, activeAccountId: () => undefined });
  const assistant = new Assistant(parts, async (_parts, question) => {
    work(question, requests);
    return { text: 'Done.', citations: [], lastSyncedAt: null };
  });
  const send = vi.fn();
  const handlers = assistantHandlers({ assistant, requests, window: { send } } as unknown as Host);
  const question = { scope: semester, question: '왜?', locale: 'ko', requestId: 'one' } as const;
  await handlers['assistant:request'].ask({ action: 'ask', ...question });
  return send.mock.calls.map(([, { text }]) => text);
}

test('a growing text is sent at intervals, but taken back at once', async () => {
  const clock = vi.spyOn(performance, 'now').mockReturnValue(0);
  onTestFinished(() => clock.mockRestore());
  const sent = await ask(({ onText, onActivity }) => {
    for (const text of ['A', 'AB', '', 'C']) onText?.(text);
    onActivity?.([]);
    clock.mockReturnValue(80);
    onText?.('CD');
  });
  expect(sent).toEqual(['A', '', 'C', 'CD']);
});

test('an unusable or cut-off answer may be asked for again; a failure that the student can read keeps its words', async () => {
  const failing = (error: Error) => () => {
    throw error;
  };
  const { message: tryAgain } = new Failure('answerUnfinished', { locale: 'ko' });
  await expect(ask(failing(new StructuredOutputError()))).rejects.toThrow(tryAgain);
  await expect(ask(failing(new CitationValidationError('Use typed evidence.')))).rejects.toThrow(tryAgain);
  await expect(ask((_, requests) => requests.cancelAll())).rejects.toThrow(tryAgain);
  const log = vi.spyOn(console, 'error').mockReturnValue();
  onTestFinished(() => log.mockRestore());
  await expect(ask(failing(new Error('The plan is wrong.')))).rejects.toThrow(tryAgain);
  await expect(ask(failing(new Failure('modelAllowance')))).rejects.toThrow(
    new Failure('modelAllowance').message,
  );
});
