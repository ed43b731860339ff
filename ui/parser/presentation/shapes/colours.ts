import { child, first, numberOf } from '../xml.ts';

/** Red, green and blue, each from 0 to 1. */
type Colour = [number, number, number];

const clamped = (value: number) => Math.min(Math.max(value, 0), 1);
const mix = (colour: Colour, change: (part: number) => number) => colour.map(change) as Colour;

/** Office makes colours lighter and darker as light does, not as they are stored. */
const inLight = (change: (part: number) => number) => (part: number) =>
  clamped(change(part ** 2.2)) ** (1 / 2.2);

/** Moves each part away from the middle between the least and the greatest, or towards it. */
function saturated(colour: Colour, factor: number): Colour {
  const middle = (Math.max(...colour) + Math.min(...colour)) / 2;
  return mix(colour, (part) => clamped(middle + (part - middle) * factor));
}

const changes: Record<string, (colour: Colour, by: number) => Colour> = {
  shade: (colour, by) =>
    mix(
      colour,
      inLight((part) => part * by),
    ),
  tint: (colour, by) =>
    mix(
      colour,
      inLight((part) => part * by + 1 - by),
    ),
  lumMod: (colour, by) => mix(colour, (part) => clamped(part * by)),
  lumOff: (colour, by) => mix(colour, (part) => clamped(part + by)),
  satMod: saturated,
};

const parse = (hex: string) =>
  [0, 2, 4].map((at) => Number.parseInt(hex.slice(at, at + 2), 16) / 255) as Colour;
const write = (colour: Colour) =>
  colour
    .map((part) =>
      Math.round(part * 255)
        .toString(16)
        .padStart(2, '0'),
    )
    .join('');

interface Palette {
  /** With the theme's colours. */
  theme: Element;
  /** Says which of them stands for a slide's text, its background and so on. */
  master: Element;
  /** What a theme's own parts are coloured with where they are used. */
  placeholder?: string | undefined;
}

/** As RRGGBB, with all changes. Undefined for one that needs more than a theme, such as a named colour. */
export function colourOf(element: Element | undefined, palette: Palette): string | undefined {
  if (!element) return undefined;
  const name = element.getAttribute('val') ?? '';
  const mapped = first(palette.master, 'clrMap')?.getAttribute(name) ?? name;
  const named = child(first(palette.theme, 'clrScheme'), mapped)?.firstElementChild;
  const inTheme = named?.getAttribute('lastClr') ?? named?.getAttribute('val') ?? undefined;
  const own: Record<string, string | undefined> = {
    srgbClr: name,
    sysClr: element.getAttribute('lastClr') ?? undefined,
    schemeClr: name === 'phClr' ? palette.placeholder : inTheme,
  };
  const hex = own[element.localName];
  if (!hex || !/^[\da-f]{6}$/i.test(hex)) return undefined;
  const change = (colour: Colour, step: Element) =>
    changes[step.localName]?.(colour, numberOf(step, 'val') / 100_000) ?? colour;
  return write([...element.children].reduce(change, parse(hex)));
}
