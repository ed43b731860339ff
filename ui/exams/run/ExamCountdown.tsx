import { useEffect, useEffectEvent, useState } from 'react';

export function formatCountdown(milliseconds: number): string {
  const seconds = Math.max(0, Math.ceil(milliseconds / 1000));
  const [hours, minutes] = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60];
  const twoDigits = (value: number) => String(value).padStart(2, '0');
  return `${hours ? `${hours}:${twoDigits(minutes)}` : minutes}:${twoDigits(seconds % 60)}`;
}

/** Goes by the clock, not by its own ticks, so that it is right after a sleep of the machine. */
export function ExamCountdown({ expiresAt, onExpire }: { expiresAt: string; onExpire(): void }) {
  const end = Date.parse(expiresAt);
  const [remaining, setRemaining] = useState(() => end - Date.now());
  const expire = useEffectEvent(onExpire);
  useEffect(() => {
    let timer: number | undefined;
    function tick() {
      const left = end - Date.now();
      setRemaining(left);
      // At the full seconds before the end: a late answer counts only for a moment after it.
      if (left > 0) timer = setTimeout(tick, left % 1000 || 1000);
      else expire();
    }
    tick();
    return () => clearTimeout(timer);
  }, [end]);
  return <span role="timer">{formatCountdown(remaining)}</span>;
}
