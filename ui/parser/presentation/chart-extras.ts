/** What the renderer leaves out of a chart's series. It is drawn over the finished chart. */
export interface SeriesExtras {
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
