import { child, isOn, numberOf } from '../xml.ts';
import type { TrendLine } from './extras.ts';

type Points = TrendLine['points'];

/** What is replaced by its logarithm before a straight line is laid through the points. */
const LOGARITHMS: Record<string, { x?: true; y?: true }> = {
  exp: { y: true },
  log: { x: true },
  power: { x: true, y: true },
};
const STEPS = 40;

/** Least squares: the factor of each power of x, by Gaussian elimination. */
function leastSquares(points: Points, powers: number[]): number[] {
  const rows = powers.map((power) => [
    ...powers.map((other) => points.reduce((sum, [x]) => sum + x ** (power + other), 0)),
    points.reduce((sum, [x, y]) => sum + y * x ** power, 0),
  ]);
  for (const [at, row] of rows.entries()) {
    const pivot = row[at] || Number.NaN;
    for (const [index] of row.entries()) row[index] = (row[index] ?? 0) / pivot;
    for (const other of rows) {
      const factor = other[at] ?? 0;
      if (other !== row)
        for (const [index, value] of row.entries()) other[index] = (other[index] ?? 0) - factor * value;
    }
  }
  return rows.map((row) => row.at(-1) ?? 0);
}

const rounded = (value: number) => String(Number(value.toPrecision(5))).replace('-', '−');

function formulaOf(kind: string, powers: number[], factors: number[]): string {
  const [constant = 0, slope = 0] = factors;
  if (kind === 'exp') return `y = ${rounded(Math.exp(constant))}e^(${rounded(slope)}x)`;
  if (kind === 'power') return `y = ${rounded(Math.exp(constant))}x^${rounded(slope)}`;
  const terms = powers.map((power, index) => {
    const sign = power === 0 ? '' : kind === 'log' ? ' ln(x)' : `x${power === 1 ? '' : '⁰¹²³⁴⁵⁶'[power]}`;
    return `${rounded(factors[index] ?? 0)}${sign}`;
  });
  return `y = ${terms.reverse().join(' + ').replaceAll('+ −', '− ')}`;
}

function determination(points: Points, valueAt: (x: number) => number) {
  const mean = points.reduce((sum, [, y]) => sum + y, 0) / points.length;
  const [left, all] = [
    points.reduce((sum, [x, y]) => sum + (y - valueAt(x)) ** 2, 0),
    points.reduce((sum, [, y]) => sum + (y - mean) ** 2, 0),
  ];
  return 1 - left / all;
}

function movingAverage(points: Points, period: number): Points {
  return points.slice(period - 1).map(([x], index) => {
    const window = points.slice(index, index + period);
    return [x, window.reduce((sum, [, y]) => sum + y, 0) / period];
  });
}

/** Files hold the settings of a trend line, but not the line. */
export function computeTrendLine(settings: Element, points: Points): TrendLine | undefined {
  const number = (name: string) => numberOf(child(settings, name), 'val');
  const kind = child(settings, 'trendlineType')?.getAttribute('val') ?? 'linear';
  const colour = child(settings, 'spPr', 'ln', 'solidFill', 'srgbClr')?.getAttribute('val');
  const look = { colour: colour ? `#${colour}` : undefined };
  if (kind === 'movingAvg')
    return { ...look, points: movingAverage(points, number('period') || 2), caption: '' };

  const { x: logX, y: logY } = LOGARITHMS[kind] ?? {};
  const straightened = points.map(([x, y]): Points[number] => [
    logX ? Math.log(x) : x,
    logY ? Math.log(y) : y,
  ]);
  const through = child(settings, 'intercept') && !logY ? number('intercept') : undefined;
  const highest = kind === 'poly' ? number('order') || 2 : 1;
  const powers = Array.from({ length: highest + 1 }, (_, power) => power);
  const factors =
    through === undefined
      ? leastSquares(straightened, powers)
      : [
          through,
          ...leastSquares(
            straightened.map(([x, y]) => [x, y - through]),
            powers.slice(1),
          ),
        ];
  // Too few points, or a logarithm of nothing.
  if (!factors.every(Number.isFinite)) return undefined;

  const straight = (x: number) =>
    powers.reduce((sum, power, index) => sum + (factors[index] ?? 0) * x ** power, 0);
  const xs = points.map(([x]) => x);
  const [from, to] = [Math.min(...xs) - number('backward'), Math.max(...xs) + number('forward')];
  const line = Array.from({ length: STEPS + 1 }, (_, step): Points[number] => {
    const x = from + ((to - from) * step) / STEPS;
    const y = straight(logX ? Math.log(x) : x);
    return [x, logY ? Math.exp(y) : y];
  });
  const caption = [
    isOn(settings, 'dispEq') && formulaOf(kind, powers, factors),
    isOn(settings, 'dispRSqr') && `R² = ${determination(straightened, straight).toFixed(4)}`,
  ];
  return { ...look, points: line, caption: caption.filter(Boolean).join('\n') };
}
