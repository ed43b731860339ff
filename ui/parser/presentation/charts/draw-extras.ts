import type { ErrorBars, SeriesExtras, TrendLine } from './extras.ts';

type Place = [x: number, y: number];

interface Label {
  fontSize?: number;
  color?: string;
  position?: string;
}

interface Bars {
  type?: string;
  stack?: string;
  barGap?: string;
  barCategoryGap?: string;
}

interface DrawnSeries extends Bars {
  data?: unknown[];
  areaStyle?: unknown;
  label?: Label;
  itemStyle?: { color?: unknown };
  xAxisIndex?: number;
  yAxisIndex?: number;
}

interface Drawing {
  coord(place: Place): Place;
  barLayout(bars: Bars & { count: number }): { offsetCenter: number }[] | undefined;
}

interface Area {
  x: number;
  y: number;
  width: number;
}

type Placer = (x: number, y: number) => Place;

const CAP = 4;
const CAPTION = { fontSize: 13, lineHeight: 16 };
const CAPTION_HEIGHT = 36;

const CLEAR = { color: 'transparent', borderColor: 'transparent' };

/** The renderer labels all bars as if they stood upwards. These may also hang, lie to the right or to the left. */
const LABEL_PLACES: Record<string, string[]> = {
  top: ['top', 'bottom', 'right', 'left'],
  insideTop: ['insideTop', 'insideBottom', 'insideRight', 'insideLeft'],
  insideBottom: ['insideBottom', 'insideTop', 'insideLeft', 'insideRight'],
};

function changePoints(series: DrawnSeries, { labels, invisible }: SeriesExtras, lying: boolean) {
  series.data = series.data?.map((point, index) => {
    const text = labels.get(index);
    if (text === undefined && !invisible.has(index)) return point;
    const whole = Array.isArray(point) || typeof point !== 'object' ? { value: point } : point;
    const { label: own, value } = whole as { label?: Label; value?: number };
    const label = {
      position: 'top',
      fontSize: 12,
      ...series.label,
      ...own,
      show: true,
      formatter: () => text,
    };
    const direction = (lying ? 2 : 0) + (Number(value) < 0 ? 1 : 0);
    if (series.type === 'bar') label.position = LABEL_PLACES[label.position]?.[direction] ?? label.position;
    return {
      ...whole,
      ...(text !== undefined && { label }),
      ...(invisible.has(index) && { itemStyle: CLEAR }),
    };
  });
  if (series.areaStyle && invisible.size > 0)
    Object.assign(series, { areaStyle: { opacity: 0 }, lineStyle: { opacity: 0 } });
}

const path = (points: Place[], stroke: unknown, lineWidth: number, lineDash?: number[]) => ({
  type: 'polyline',
  shape: { points },
  style: { stroke, lineWidth, lineDash, fill: 'none' },
});

/** In pixels. On an axis of names the library finds no places between two names. */
function createPlacer(coord: Drawing['coord'], names: 'x' | 'y' | undefined, shift: number): Placer {
  const [[left, bottom], [right, top]] = [coord([0, 0]), coord([1, 1])];
  return (x, y) => {
    if (names === 'y') return [coord([y, 0])[0], bottom + x * (top - bottom) + shift];
    return names === 'x' ? [left + x * (right - left) + shift, coord([0, y])[1]] : coord([x, y]);
  };
}

function drawErrorBars({ along, bars, colour = '#595959' }: ErrorBars, place: Placer, lying: boolean) {
  const [across, down] = (along === 'y') !== lying ? [CAP, 0] : [0, CAP];
  return bars.flatMap(({ x, y, from, to }) => {
    const ends = [from, to].map((end) => (along === 'x' ? place(end, y) : place(x, end)));
    const caps = ends.map(([left, top]): Place[] => [
      [left - across, top - down],
      [left + across, top + down],
    ]);
    return [ends, ...caps].map((line) => path(line, colour, 1));
  });
}

function drawTrendLine(
  { points, caption }: TrendLine,
  colour: unknown,
  place: Placer,
  area: Area,
  row: number,
) {
  const line = points.map(([x, y]) => place(x, y));
  // The corner that the line leaves free.
  const rises = (line.at(-1)?.[1] ?? 0) < (line[0]?.[1] ?? 0);
  const corner = rises ? { x: area.x + 8, align: 'left' } : { x: area.x + area.width - 8, align: 'right' };
  const text = { ...CAPTION, ...corner, text: caption, fill: colour, y: area.y + 4 + row * CAPTION_HEIGHT };
  return [path(line, colour, 2, [2, 4]), { type: 'text', style: text }];
}

/** `extras` are in the order of the series. */
export function drawSeriesExtras(
  all: DrawnSeries[],
  extras: SeriesExtras[],
  names: 'x' | 'y' | undefined,
): unknown[] {
  const lying = names === 'y';
  const bars = all.filter(({ type }) => type === 'bar');
  let captions = 0;
  return all.flatMap((series, index) => {
    const own = extras[index];
    if (!own) return [];
    changePoints(series, own, lying);
    const { errorBars, trendLines } = own;
    if (errorBars.length + trendLines.length === 0) return [];

    const { barGap, barCategoryGap, xAxisIndex = 0, yAxisIndex = 0 } = series;
    const beside = { barGap, barCategoryGap, count: bars.length };
    const place = lying ? bars.length - 1 - bars.indexOf(series) : bars.indexOf(series);
    const firstRow = captions;
    captions += trendLines.filter(({ caption }) => caption).length;
    function renderItem({ coordSys }: { coordSys: Area }, { coord, barLayout }: Drawing) {
      const shift = series.type === 'bar' ? barLayout(beside)?.[place]?.offsetCenter : 0;
      const placer = createPlacer(coord, names, shift ?? 0);
      const children = [
        ...errorBars.flatMap((each) => drawErrorBars(each, placer, lying)),
        ...trendLines.flatMap((line, row) => {
          const colour = line.colour ?? series.itemStyle?.color ?? '#595959';
          return drawTrendLine(line, colour, placer, coordSys, firstRow + row);
        }),
      ];
      return { type: 'group', children };
    }
    return { type: 'custom', renderItem, data: [[0, 0]], xAxisIndex, yAxisIndex, silent: true, z: 10 };
  });
}
