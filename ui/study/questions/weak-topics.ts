import type { WeakTopicStat } from '../../data/study-records.ts';

/** The statistics after one more verdict, the weakest first. */
export function withAttempt(stats: WeakTopicStat[], topic: string, isCorrect: boolean): WeakTopicStat[] {
  const known = stats.find((stat) => stat.topic === topic);
  const attempts = (known?.attempts ?? 0) + 1;
  const correct = (known?.correct ?? 0) + Number(isCorrect);
  const counted = { topic, attempts, correct, accuracy: correct / attempts };
  const all = known ? stats.map((stat) => (stat === known ? counted : stat)) : [...stats, counted];
  return all.sort((one, other) => one.accuracy - other.accuracy);
}

export const weakTopicsToPractice = (stats: WeakTopicStat[]) =>
  stats.filter(({ attempts, accuracy }) => attempts >= 2 && accuracy < 0.8).slice(0, 3);
