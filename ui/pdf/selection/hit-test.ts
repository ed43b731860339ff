import type { PageTextLayer, Point, TextLayerCharacter, ViewportRect } from '../engine/index.ts';
import { caretBeside } from './caret.ts';
import { centreOf, flowOf, gapTo, hitArea, least, runsVertically } from './characters.ts';

/** A hit on a character's ink beats one on its line; among equals the nearest centre wins. */
export function characterAtPoint(
  { characters }: PageTextLayer,
  { x, y }: Point,
): TextLayerCharacter | undefined {
  const hit = (rect: ViewportRect | null, rank: number): [number, number] | null => {
    if (!rect || x < rect.left || x > rect.right || y < rect.top || y > rect.bottom) return null;
    const centre = centreOf(rect);
    return [rank, Math.hypot(x - centre.x, y - centre.y)];
  };
  return least(characters, ({ box, hitBox }) => hit(box, 0) ?? hit(hitBox, 1));
}

function nearestCharacter({ characters }: PageTextLayer, { x, y }: Point): TextLayerCharacter | undefined {
  return least(characters, (character) => {
    const area = hitArea(character);
    if (!area) return null;
    const [sideways, upOrDown] = [gapTo(x, area.left, area.right), gapTo(y, area.top, area.bottom)];
    // First the nearest line, then the nearest place on it. On a turned page the lines stand upright.
    return runsVertically(flowOf(character)) ? [sideways, upOrDown] : [upOrDown, sideways];
  });
}

/** The caret's place for a point, on the nearest line if need be. Null on a page without text. */
export function offsetAtPoint(layer: PageTextLayer, point: Point): number | null {
  const character = characterAtPoint(layer, point) ?? nearestCharacter(layer, point);
  const area = character && hitArea(character);
  if (!character || !area) return null;
  const centre = centreOf(area);
  const flow = flowOf(character);
  return caretBeside(layer, character, (point.x - centre.x) * flow.x + (point.y - centre.y) * flow.y > 0);
}
