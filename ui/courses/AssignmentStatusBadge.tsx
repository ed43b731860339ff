import { Check } from 'lucide-react';
import type { DreloEvent } from '#contracts/drelo';
import { text } from '#messages/text';
import { dateAndTime } from '#shared/date-texts';
import { StateWord } from '../kit/Notice.tsx';
import { type AssignmentStatus, progressOf } from './assignment-status.ts';

const lastChecked = text('Last checked: {time}', '마지막 확인: {time}');

const tones = { urgent: 'danger', soon: 'warning', none: undefined } as const;

/** Nothing for an event that is neither an assignment nor completed. */
export function AssignmentStatusBadge(props: { event: DreloEvent; assignment: AssignmentStatus | null }) {
  const progress = progressOf(props.event, props.assignment);
  if (!progress) return null;
  const { status, urgency = 'none', checkedAt } = props.assignment ?? {};
  return (
    <span
      data-urgency={urgency}
      data-submission={status}
      data-completed={progress.isDone || undefined}
      title={checkedAt && lastChecked({ time: dateAndTime(checkedAt) })}
    >
      <StateWord tone={tones[urgency]}>
        {progress.isDone && <Check size={14} />}
        {progress.label}
      </StateWord>
    </span>
  );
}
