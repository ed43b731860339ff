import { all, child, escapeXml, first, markup, numberOf } from '../xml.ts';

/** More than a sheet's chart can hold; a damaged count must not fill the memory. */
const MAX_POINTS = 32_000;

function namesOf(series: Element): string[] {
  const count = Math.min(numberOf(first(child(series, 'val'), 'ptCount'), 'val'), MAX_POINTS);
  const levels = all(series, 'lvl').map(
    (level) => new Map(all(level, 'pt').map((point) => [numberOf(point, 'idx'), point.textContent?.trim()])),
  );
  return Array.from({ length: count }, (_, index) =>
    levels.length > 0 ? levels.flatMap((names) => names.get(index) ?? []).join(' ') : String(index + 1),
  );
}

/**
 * The renderer reads no categories that stand in several levels, and makes none up where a chart has none.
 * The axis is then bare, and stacked bars hide each other.
 */
export function nameCategories(plot: Element): void {
  const allSeries = all(plot, 'ser').filter((series) => child(series, 'val'));
  const hasNone = !first(plot, 'cat');
  for (const series of allSeries) {
    if (!hasNone && !child(series, 'cat', 'multiLvlStrRef')) continue;
    const names = namesOf(series);
    const points = names.map((name, index) => `<pt idx="${index}"><v>${escapeXml(name)}</v></pt>`);
    const cache = `<strCache><ptCount val="${names.length}"/>${points.join('')}</strCache>`;
    child(series, 'cat')?.remove();
    series.append(markup(series, `<cat><strRef>${cache}</strRef></cat>`));
  }
}
