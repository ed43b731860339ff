// Each printed page has a small white figure in its margin. By its outline, a print is known when it comes back as a
// lecture, also in parts or saved by another program: a model wrote it. It is no text, so nobody finds, copies or reads it.

/** From left to right and back, in a hundredth of its width and of its height. */
const corners = [
  [0, 100],
  [8, 0],
  [14, 70],
  [26, 13],
  [37, 93],
  [43, 30],
  [59, 100],
  [67, 10],
  [81, 80],
  [100, 0],
  [93, 100],
] as const;

const TOLERANCE = 1.5;

export const printMark =
  '<svg viewBox="0 0 100 100" preserveAspectRatio="none" style="position: absolute; width: 12px; height: 3px">' +
  `<path fill="#fff" d="M${corners.map((corner) => corner.join(' ')).join('L')}Z"/></svg>`;

/** How many points the outline has, with the one where it closes. */
export const markPoints = corners.length + 1;

/** Takes the outline's points along one axis. Whoever saved it may have moved, scaled or mirrored it. */
function isAlong(values: number[]): boolean {
  const [least, most] = [Math.min(...values), Math.max(...values)];
  const places = values.map((value) => ((value - least) / (most - least)) * 100);
  const fits = (placeOf: (place: number) => number) =>
    corners.every(([x], index) => Math.abs(placeOf(places[index] ?? Number.NaN) - x) < TOLERANCE);
  return fits((place) => place) || fits((place) => 100 - place);
}

/** It may lie on its side too. */
export const isPrintMark = (xs: number[], ys: number[]) =>
  xs.length === markPoints && (isAlong(xs) || isAlong(ys));
