import * as z from 'zod/mini';
import { readStoredJson, writeStored } from '../../data/storage.ts';

export const DEFAULT_INK = '#003380';

const KEY = 'mivex:ink-colors';
const defaults = ['#121722', DEFAULT_INK, '#c0392b'];
const paletteSchema = z.array(z.string().check(z.regex(/^#[0-9a-f]{6}$/i))).check(z.length(3));

export const inkPalette = {
  defaults,
  read: (): string[] => paletteSchema.safeParse(readStoredJson(KEY)).data ?? defaults,
  write: (colors: string[]) => writeStored(KEY, JSON.stringify(colors)),
};
