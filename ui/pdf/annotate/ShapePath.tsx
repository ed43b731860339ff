import type { Shape } from '../marks/index.ts';

export function ShapePath({ shape: { path, color, opacity }, id }: { shape: Shape; id: string }) {
  const marker = opacity < 1 ? ({ opacity, mixBlendMode: 'multiply' } as const) : undefined;
  return <path data-mark={id} d={path} fill={color} style={marker} />;
}
