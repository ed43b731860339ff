import type { Point, TextLayerCharacter, ViewportRect } from '../engine/index.ts';

export const hitArea = ({ hitBox, box }: TextLayerCharacter): ViewportRect | null => hitBox ?? box;

/** The reading direction; to the right where the document doesn't say. */
export const flowOf = (character?: TextLayerCharacter): Point => character?.advance ?? { x: 1, y: 0 };

export const runsVertically = ({ x, y }: Point): boolean => Math.abs(y) > Math.abs(x);

export const centreOf = ({ left, right, top, bottom }: ViewportRect): Point => ({
  x: (left + right) / 2,
  y: (top + bottom) / 2,
});

/** 0 when the value lies between the two. */
export const gapTo = (value: number, low: number, high: number): number =>
  Math.max(0, low - value, value - high);

/** The character with the lowest first measure, then the lowest second, then the earliest. Null leaves one out. */
export function least(
  characters: readonly TextLayerCharacter[],
  measure: (character: TextLayerCharacter) => [first: number, second: number] | null,
): TextLayerCharacter | undefined {
  let best: TextLayerCharacter | undefined;
  let [first, second] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  for (const character of characters) {
    const measures = measure(character);
    if (measures && (measures[0] < first || (measures[0] === first && measures[1] < second))) {
      best = character;
      [first, second] = measures;
    }
  }
  return best;
}
