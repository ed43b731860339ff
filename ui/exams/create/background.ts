import { toUserMessage } from '#contracts/model-failures';
import type { Services } from '#contracts/services';
import * as m from '#messages';
import { examCreations } from '../../data/exam-creations.ts';
import { createMockExam } from '../../data/study-services.ts';
import { toast } from '../../kit/toast.tsx';

/** Goes on wherever the student goes, and reports its own outcome. */
export async function createMockExamInBackground(data: Services['lib/mock-exams:createMockExam']['data']) {
  const answer = await examCreations
    .track(createMockExam({ data }))
    .catch((error) => ({ error: toUserMessage(error, m.mock_exam_err_generate()) }));
  if ('error' in answer) toast.error(answer.error);
  else toast.success(m.mock_exam_background_ready({ title: data.title }));
}
