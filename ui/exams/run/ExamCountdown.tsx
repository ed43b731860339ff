import { useEffect, useEffectEvent, useState } from 'react';
import type { MockExamRunView } from '#contracts/mock-exams';

export function formatCountdown(milliseconds: number): string {
  const seconds = Math.max(0, Math.ceil(milliseconds / 1000));
  const [hours, minutes] = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60];
  const twoDigits = (value: number) => String(value).padStart(2, '0');
  return `${hours ? `${hours}:${twoDigits(minutes)}` : minutes}:${twoDigits(seconds % 60)}`;
}

/** Between the clock and the time that has passed here. More is a clock that was set, or a sleep of the machine. */
const GAP_MS = 2000;

interface ExamCountdownProps {
  run: Pick<MockExamRunView, 'timeLeft'>;
  onExpire(): void;
  /** The host counts a sleep too: it is to send the run again. */
  onGap(): void;
}

/** Goes by the time that passes, not by the clock, which may be set during an exam. */
export function ExamCountdown({ run, onExpire, onGap }: ExamCountdownProps) {
  const [remaining, setRemaining] = useState(run.timeLeft ?? 0);
  const expire = useEffectEvent(onExpire);
  const askAgain = useEffectEvent(onGap);
  useEffect(() => {
    const end = performance.now() + (run.timeLeft ?? 0);
    const ahead = () => Date.now() - performance.now();
    let usual = ahead();
    let timer: number | undefined;
    function tick() {
      const left = end - performance.now();
      setRemaining(left);
      if (left <= 0) return expire();
      if (Math.abs(ahead() - usual) > GAP_MS) {
        usual = ahead();
        askAgain();
      }
      // At the full seconds before the end: a late answer counts only for a moment after it.
      timer = setTimeout(tick, left % 1000 || 1000);
    }
    tick();
    return () => clearTimeout(timer);
  }, [run]);
  return <span role="timer">{formatCountdown(remaining)}</span>;
}
