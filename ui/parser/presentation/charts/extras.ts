/** What the renderer leaves out of a chart. */
export interface ChartExtras {
  /** In the order in which the renderer draws them. */
  series: SeriesExtras[];
  /** Those with numbers, the first ones first. */
  axes: Record<'x' | 'y', AxisExtras[]>;
}

export interface AxisExtras {
  format: string;
  /** Nothing for a plain scale. */
  logarithmic: { logBase: number; min: number | undefined; max: number | undefined } | undefined;
}

export interface SeriesExtras {
  name: string;
  isInLegend: boolean;
  /** The points without a colour. */
  invisible: Set<number>;
  /** By the index of the point. */
  labels: Map<number, string>;
  errorBars: ErrorBars[];
  trendLines: TrendLine[];
}

/** Places are in the chart's own units; categories count from 0. */
export interface ErrorBars {
  along: 'x' | 'y';
  bars: { x: number; y: number; from: number; to: number }[];
  colour: string | undefined;
}

export interface TrendLine {
  points: [x: number, y: number][];
  colour: string | undefined;
  /** The formula of the line, where the author shows it. */
  caption: string;
}
