/** Hue in degrees; saturation and value from 0 to 1. */
export interface Hsv {
  h: number;
  s: number;
  v: number;
}

export function hexToHsv(color: string): Hsv {
  const channel = (at: number) => Number.parseInt(color.slice(at, at + 2), 16) / 255;
  const [r, g, b] = [channel(1), channel(3), channel(5)];
  const v = Math.max(r, g, b);
  const spread = v - Math.min(r, g, b);
  if (spread === 0) return { h: 0, s: 0, v };
  const sextant = v === r ? (g - b) / spread : v === g ? (b - r) / spread + 2 : (r - g) / spread + 4;
  return { h: 60 * (sextant < 0 ? sextant + 6 : sextant), s: spread / v, v };
}

export function hsvToHex({ h, s, v }: Hsv): string {
  const bytes = [5, 3, 1].map((k) => {
    const t = (k + h / 60) % 6;
    return Math.round((v - v * s * Math.max(0, Math.min(t, 4 - t, 1))) * 255);
  });
  return `#${bytes.map((byte) => byte.toString(16).padStart(2, '0')).join('')}`;
}
