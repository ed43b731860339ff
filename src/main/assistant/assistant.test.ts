/*
 * Runs Assistant on a local backend's database with a mock in place of the answering function, so
 * that storing, cancelling and listing are exercised without a model. openAssistant builds this
 * setup, and its chat helper binds a scope and an optional conversation id to an ask function.
 * Questions go through Assistant.ask to the mock and come back as stored turns, which the tests
 * then read through the history and the conversation list.
 */
import { randomUUID } from 'node:crypto';
import { expect, test, vi } from 'vitest';
import { type AssistantScope, assistantQuestionSchema } from '#contracts/assistant';
import { latch } from '../../../test/latch.ts';
import { openLocalBackend } from '../../../test/local-backend.ts';
import { openSources } from '../../../test/open-sources.ts';
import type { Model } from '../model/index.ts';
import { Assistant } from './index.ts';
import type { AssistantQuestion, AssistantReply } from './parts.ts';

const reply = (text: string): AssistantReply => ({ text, citations: [], lastSyncedAt: null });

function openAssistant() {
  const library = openSources(openLocalBackend());
  // The reply puts "About" before the question, so that a search can be seen to hit the answer and
  // not the question.
  const answer = vi.fn(async (_parts: unknown, { question }: AssistantQuestion) =>
    reply(`About ${question}`),
  );
  const assistant = new Assistant({ ...library.parts, model: {} as Model }, answer);
  const context = { locale: 'en', signal: new AbortController().signal, sourceTime: '' } as const;
  const chat = (scope: AssistantScope = library.semester, conversationId?: string) => ({
    scope,
    conversationId,
    ask: (question: string, more = {}) =>
      assistant.ask({ scope, conversationId, question, ...more }, context),
  });
  const titles = (query?: string) => assistant.conversations(undefined, query).map(({ title }) => title);
  return { ...library, ...library.parts, assistant, answer, chat, titles };
}

test('a turn is stored with its activity and its open question, and the next one is told of it', async () => {
  const { answer, chat } = openAssistant();
  const activity = [{ id: '1', kind: 'planning', text: 'Thinking' } as const];
  const pendingRequest = { task: 'Explain', missing: 'material' as const, courseIds: [] };
  answer.mockImplementationOnce(async (_, { onActivity }) => {
    onActivity?.(activity);
    return { ...reply('Which?'), pendingRequest, materialEvidence: ['not for the database'] };
  });
  const first = await chat().ask('Explain it');
  // toEqual passes over undefined fields such as foundFiles, but a materialEvidence that reached
  // the stored answer would make it fail.
  expect(first).toEqual([
    { id: expect.any(String), question: 'Explain it', answer: reply('Which?'), activity, pendingRequest },
  ]);
  expect(await chat().ask('The last')).toHaveLength(2);
  expect(answer.mock.lastCall?.[1].turns).toEqual(first);
});

test.each(['stopped', 'deleted'])(
  'an answer that is %s stores nothing, and keeps out of the next one',
  async (how) => {
    const { assistant, answer, chat, semester } = openAssistant();
    const [late, onText] = [latch(), vi.fn()];
    // The slow question uses this up at once, as ask reaches the mock before its first await. The
    // later questions get the default reply.
    answer.mockImplementationOnce(async (_, asked) => {
      await late.opened;
      asked.onText?.('Too late');
      return reply('Too late');
    });
    const slow = chat().ask('Slow', { onText });
    await expect(chat().ask('Impatient')).rejects.toThrow('still being prepared');
    expect(await chat(semester, randomUUID()).ask('Elsewhere')).toHaveLength(1);

    if (how === 'stopped') assistant.cancel(chat());
    else assistant.updateConversation(chat(), { deleted: true });
    await expect(slow).rejects.toMatchObject({ name: 'AbortError' });
    await chat().ask('Again');
    // The late answer ends only after the next turn is stored, and its text must reach neither the
    // history nor onText.
    late.open();
    await answer.mock.results[0]?.value;
    expect(assistant.history(chat()).map(({ question }) => question)).toEqual(['Again']);
    expect(onText).not.toHaveBeenCalled();
  },
);

test('conversations are listed pinned and newest first, searched, renamed, hidden and brought back', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const { assistant, chat, titles, addCourse, semester } = openAssistant();
  const course = { kind: 'course', id: addCourse('Signals', true) } as const;
  const [a, b, c] = [chat(), chat(course, randomUUID()), chat(semester, randomUUID())];
  for (const [conversation, question] of [
    [a, 'A'],
    [b, `B\n\n${'b'.repeat(90)}`],
    [c, 'C'],
    [a, 'Nyquist 표본화'],
  ] as const) {
    // Every turn is stamped an hour earlier than the one before, so sorting by time would put b
    // ahead of c. The expected order a, c, b follows the order of storing.
    vi.setSystemTime(Date.now() - 3_600_000); // the clock was ahead
    await conversation.ask(question);
  }
  vi.useRealTimers();
  // A title comes from the first question, with its line breaks made one space and cut at 72
  // characters: "B", a space and 70 of the 90 letters.
  expect(assistant.conversations()).toMatchObject([
    { id: undefined, title: 'A', label: '2026 fall', scope: semester },
    { id: c.conversationId },
    { title: `B ${'b'.repeat(70)}`, label: 'Signals', pinned: false },
  ]);
  expect(assistant.conversations(course)).toHaveLength(1);

  assistant.updateConversation(b, { pinned: true });
  // This change must leave the pin alone: b stays ahead of the newer c.
  assistant.updateConversation(b, { title: 'Renamed' });
  assistant.updateConversation(a, { deleted: true });
  // Deleting hides a from the list but keeps its two turns, which is why it can be brought back
  // below.
  expect([titles(), assistant.history(a).length]).toEqual([['Renamed', 'C'], 2]);
  assistant.updateConversation(a, { deleted: false });
  // In turn, these hit the answer's text regardless of case and outer spaces, the question, and
  // the course label. "question" is a key of the stored JSON, not text, and finds nothing.
  expect([' about NYQUIST ', '표본', 'signals', 'question'].map(titles)).toEqual([
    ['A'],
    ['A'],
    ['Renamed'],
    [],
  ]);
});

test('a damaged turn or title hides no conversation', async () => {
  const { assistant, database, chat, titles } = openAssistant();
  const insert = database.statement("INSERT INTO assistant_turns VALUES (?, ?, '2020', ?)");
  insert.run('cut', 'semester:2026-fall', '{"question":"Cut');
  insert.run('odd', 'semester:2026-fall', '{"answer":7}');
  insert.run('only', 'semester:2025-fall', 'null');
  insert.run('tutor', `document:${randomUUID()}`, '{"question":"For the tutor"}');
  database.setPreference('assistant-meta:semester:2026-fall', '{');
  await chat().ask('Sound');
  // Unreadable turns drop out of the history, yet a conversation that has no others is still
  // listed, under its label. The turn of a document is not listed here.
  expect([titles(), assistant.history(chat()).length]).toEqual([['Sound', '2025 fall'], 1]);
});

test('what can’t be read in a pasted question becomes a space, and an empty one is refused', () => {
  // The bell and the space behind it give two spaces. The lone surrogate becomes a space at the
  // end, which is trimmed.
  expect(assistantQuestionSchema.parse('What is\u0007 a\u0000pole?\ud800 ')).toBe('What is  a pole?');
  expect(assistantQuestionSchema.safeParse('\u0007\u200b').success).toBe(false);
});
