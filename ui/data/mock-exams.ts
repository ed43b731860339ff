import { dataOf } from '#contracts/local-client';
import { localClient } from './client.ts';

/** How often a screen asks again while an exam is being written. */
export const EXAM_POLL_MS = 3000;

/** With its questions and all its attempts. */
export async function deleteMockExam(id: string): Promise<void> {
  await dataOf(localClient.from('mock_exams').delete().eq('id', id));
}
