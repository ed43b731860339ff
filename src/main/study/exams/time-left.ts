import os from 'node:os';
import type { Row } from '#contracts/tables';

/** When each run ends, by the time since the machine was started: that counts its sleep, and no clock that is set. */
const ends = new Map<string, number>();

/**
 * In milliseconds, and below zero once the time is up; null for a run without a limit. After a restart of the program,
 * only the clock tells how much has passed, and never gives more than the whole duration.
 */
export function timeLeft(
  { id, expires_at, duration_minutes }: Row<'mock_exam_runs'>,
  now = new Date(),
): number | null {
  if (!expires_at) return null;
  const sinceBoot = os.uptime() * 1000;
  const whole = (duration_minutes ?? Number.POSITIVE_INFINITY) * 60_000;
  const end = ends.get(id) ?? sinceBoot + Math.min(Date.parse(expires_at) - now.getTime(), whole);
  ends.set(id, end);
  return end - sinceBoot;
}
