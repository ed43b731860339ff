import type { Stroke } from '#core/schemas/annotations';

export const dot = (id: string, x: number, y: number): Stroke => ({
  id,
  color: '#121722',
  size: 2,
  points: [{ x, y, pressure: 0.5 }],
  kind: 'ink',
  createdAt: 0,
});
