import { SHAPE_UNITS, type Shape } from '../marks/index.ts';

/** Brings shapes to the size of the page, for the element around them. */
export const SHAPE_SCALE = `scale(${1 / SHAPE_UNITS})`;

export function ShapePath({ shape: { path, color, opacity }, id }: { shape: Shape; id: string }) {
  const marker = opacity < 1 ? ({ opacity, mixBlendMode: 'multiply' } as const) : undefined;
  return <path data-mark={id} d={path} fill={color} style={marker} />;
}
