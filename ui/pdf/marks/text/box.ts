import { DEFAULT_TEXT_WIDTH, type TextBox } from '#core/schemas/annotations';
import { clamp, type Point, type Size } from '../geometry.ts';

export const TEXT_SIZE_OPTIONS = [8, 10, 12, 14, 16, 18, 20, 24, 28, 32, 40, 48, 64];

export const isBlank = ({ text }: TextBox) => text.trim() === '';

export const textBoxWidth = ({ width = DEFAULT_TEXT_WIDTH }: Pick<TextBox, 'width'>, page: Size) =>
  Math.min(width, page.width);

export function textBoxLimits({ x, fontSize }: TextBox, page: Size) {
  const minWidth = Math.max(24, 1.5 * fontSize);
  return { minWidth, maxWidth: Math.max(minWidth, page.width - x), maxHeight: page.height };
}

/** The nearest place at which the whole box lies on the page; `y` is its centre. */
export const clampTextBoxPosition = ({ x, y }: Point, box: Size, page: Size): Point => ({
  x: clamp(x, 0, page.width - box.width),
  y: clamp(y, box.height / 2, page.height - box.height / 2),
});
