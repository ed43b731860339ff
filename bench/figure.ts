export interface Figure {
  /** What the figure stands for, in the student's words. */
  name: string;
  value: number;
  /** The most that it should be. A figure without one is only reported. */
  limit?: number;
  unit: string;
}

const rounded = (value: number) => (value < 10 ? Number(value.toPrecision(2)) : Math.round(value));

/** One line: the figure, its limit, what it stands for. One over its limit, or never measured, fails the bench. */
export function printFigure({ name, value, limit, unit }: Figure): void {
  const isMeasured = Number.isFinite(value);
  const isMissed = !isMeasured || value > (limit ?? value);
  const figure = isMeasured ? `${rounded(value)} ${unit}` : 'NO SAMPLES';
  const goal = limit === undefined ? '' : `${isMissed ? 'OVER ' : 'limit'} ${rounded(limit)} ${unit}`;
  console.log(`${figure.padStart(12)}   ${goal.padEnd(16)} ${name}`);
  if (isMissed) process.exitCode = 1;
}

/** The value that `share` of the measurements stay at or under. */
export function percentile(values: number[], share: number): number {
  const sorted = values.toSorted((one, other) => one - other);
  return sorted[Math.max(0, Math.ceil(sorted.length * share) - 1)] ?? Number.NaN;
}

export const median = (values: number[]) => percentile(values, 0.5);

export const usual = <Name extends string>(runs: Record<Name, number>[], name: Name) =>
  median(runs.map((run) => run[name]));
