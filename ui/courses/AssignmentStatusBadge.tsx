import { Check } from 'lucide-react';
import { getLocale, text } from '#messages/text';
import { SEOUL_TIME_ZONE } from '#shared/seoul';
import { StateWord } from '../kit/Notice.tsx';
import { type AssignmentStatus, assignmentStatusLabel } from './assignment-status.ts';

const lastChecked = text('Last checked: {time} KST', '마지막 확인: {time} KST');

const tones = { urgent: 'danger', soon: 'warning', none: undefined } as const;

export function AssignmentStatusBadge({ assignment }: { assignment: AssignmentStatus }) {
  const { status, urgency, checkedAt } = assignment;
  const time = checkedAt && new Date(checkedAt).toLocaleString(getLocale(), { timeZone: SEOUL_TIME_ZONE });
  return (
    <span data-urgency={urgency} data-submission={status} title={time && lastChecked({ time })}>
      <StateWord tone={tones[urgency]}>
        {(status === 'submitted' || status === 'graded') && <Check size={14} />}
        {assignmentStatusLabel(assignment)}
      </StateWord>
    </span>
  );
}
