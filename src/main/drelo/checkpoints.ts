import { type Label, text } from '#messages/text';
import type { RemoteItem, RemoteRecord } from './client.ts';
import { firstText, recordOf, recordsOf } from './source.ts';

const FIRST_POST = 'reply_to_topic';
const steps = new Map<unknown, Label>([
  [FIRST_POST, text('first post', '첫 글')],
  ['reply_to_entry', text('replies', '답글')],
]);

/** A graded discussion may want its first post and the replies at different times: each is a deadline by itself. */
export function byCheckpoint(assignment: RemoteItem): RemoteRecord[] {
  const checkpoints = recordsOf(assignment.checkpoints);
  if (checkpoints.length === 0) return [assignment];
  const name = firstText(assignment.name);
  const locale = /[가-힣]/.test(name) ? 'ko' : 'en'; // the name is the teacher's
  const submission = recordOf(assignment.submission);
  const bySteps = recordsOf(submission.sub_assignment_submissions);
  const isOver = submission.excused === true || submission.workflow_state === 'graded';
  return checkpoints.map(({ tag, due_at }) => {
    const isFirst = tag === FIRST_POST;
    const step = steps.get(tag)?.({}, { locale });
    // Who has written the first post still owes the replies.
    const whole = isFirst || isOver ? submission : {};
    return {
      ...assignment,
      id: isFirst ? assignment.id : `${assignment.id}-${tag}`,
      name: step ? `${name} · ${step}` : name,
      due_at: due_at ?? assignment.due_at,
      submission: bySteps.find((each) => each.sub_assignment_tag === tag) ?? whole,
    };
  });
}
