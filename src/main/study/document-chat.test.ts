import { expect, test } from 'vitest';
import { openStudyRoutes } from '../../../test/open-study.ts';

const image = { dataUrl: 'data:image/png;base64,AA==', page: 4, width: 10, height: 10 };

test('the chat reads the PDF until there are notes, and remembers the last 20 messages', async () => {
  const { post, documentId, willAnswer, asked, database } = await openStudyRoutes();
  const chat = (message: string, more = {}) => post('/api/tutor/stream', { documentId, message, ...more });
  willAnswer('A heap. ');
  expect((await chat(' What? ', { image })).lines.at(-1)).toEqual({ type: 'done', reply: 'A heap.' });
  expect(asked()[0].input[0].content).toMatchObject([
    { text: expect.stringMatching(/^What\?\n\n.*PDF page 4\./) },
    { type: 'input_file' },
    { image_url: image.dataUrl },
  ]);

  for (const [style, content] of Object.entries({
    short: 'Short',
    'grouped-by-topic': 'Topics',
    'slide-by-slide': '',
  }))
    database.mutate('document_notes', { document_id: documentId, style, content, status: 'done' });
  for (let turn = 1; turn <= 11; turn++) await chat(`Question ${turn}`);
  const [tenth, last] = asked().slice(-2);
  expect(tenth.input[0].content).toBe('What?\n\n[Attached PDF screenshot from page 4]');
  expect([last.input.length, last.input[0].content, last.input[20].content]).toEqual([
    21,
    'Question 1',
    'Question 11',
  ]);
  expect(last.instructions).toContain('---\nTopics\n---');
});

test('a refused or failed question is not stored', async () => {
  const { post, documentId, outside, database } = await openStudyRoutes();
  const chat = (fields = {}) => post('/api/tutor/stream', { documentId, message: 'Why?', ...fields });
  const wrong = [
    { message: ' ' },
    { message: 'a'.repeat(4001) },
    { image: { ...image, page: 0 } },
    { image: { ...image, dataUrl: 'data:image/gif;base64,AA' } },
  ];
  for (const fields of wrong) expect((await chat(fields)).status).toBe(400);
  outside.answerNext('/responses', () => new Response(null, { status: 429 }));
  expect((await chat()).lines).toMatchObject([{ type: 'error', code: 'modelAllowance' }]);
  expect(database.rows('chat_messages')).toEqual([]);
});
