import { conversion_not_shown } from '#messages/conversion';

const SVG_DATA = 'data:image/svg+xml;base64,';

/** How the engine begins a bitmap that it has flipped out of its own frame. The bitmap follows. */
const FLIPPED_AWAY =
  /^<svg viewBox="0 -\d+ [^>]*><g transform="[^"]*scale\(1,-1\)"><image [^>]*href="(data:image\/png;[^"]+)"[^>]*><\/image><\/g><\/svg>/;

/** The preview of an embedded object, such as a picture from Paint, would be blank. */
export function showFlippedPreview(image: SVGImageElement): void {
  const address = image.href.baseVal;
  if (!address.startsWith(SVG_DATA)) return;
  const bitmap = FLIPPED_AWAY.exec(atob(address.slice(SVG_DATA.length)))?.[1];
  if (bitmap) image.setAttribute('href', bitmap);
}

/** The engine frames the place of a chart that it can't draw, and writes its own error there. */
export function explainMissingChart(text: SVGTextElement): void {
  if (text.textContent.startsWith('OLE 차트 미지원')) text.textContent = conversion_not_shown();
}
