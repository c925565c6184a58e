/** What scripts and pages say of the graphs they want. */

export interface IGraphOptions {
  /** Not drawn so far. */
  title?: IGraphLabel;
  series?: readonly IGraphConfiguration[];
  /** For every series without colours of its own. */
  colors?: readonly string[];
  /** The host's drawing coordinates. */
  viewport?: { left?: number; top?: number; width?: number; height?: number };
  /** How the drawing coordinates fit the host. */
  preserveAspectRatio?: string;
  /** The drawing coordinates are the pixels of the host. */
  resizeToHost?: boolean;
}

export interface IGraphLabel {
  text: string;
  horizontalAlignment?: GraphAlignment;
  verticalAlignment?: GraphAlignment;
}

export type GraphAlignment = "Start" | "Middle" | "End";

export type IGraphConfiguration =
  IBarGraphConfiguration | ILineGraphConfiguration | IPieGraphConfiguration;

export interface IBaseGraphEntry<Datum = unknown> {
  /** Identifies the drawing from one showing to the next. Begins with a letter. */
  id: string;
  name?: string;
  colors?: readonly string[];
  transformation?: { x?: number | string; y?: number | string; width?: number; height?: number };
  tooltip?: ITooltipOptions<Datum>;
  animation?: { disabled?: boolean; duration?: number };
}

/** Gives each datum its text. Or the texts themselves, in the order of the data. */
export type TextSource<Datum> =
  readonly string[] | ((datum: Datum, index: number, data: readonly Datum[]) => string);

export interface ITooltipOptions<Datum = unknown> {
  /** An empty text shows none. */
  format: TextSource<Datum>;
  position?: { left: number; top: number };
}

export type DatumDataType = string | number | Date;

/** The first row has the headings, the first value of each other one is its category. */
export type ITabularGraphData = readonly ITabularGraphRow[];
export type ITabularGraphRow = readonly DatumDataType[];

/** The first two fields are the category and its value. */
export type IJsonGraphData = readonly IJsonGraphEntry[];
export type IJsonGraphEntry = Readonly<Record<string, DatumDataType>>;

export type IGraphData = ITabularGraphData | IJsonGraphData;

interface Margins {
  marginTop?: number;
  marginRight?: number;
  marginBottom?: number;
  marginLeft?: number;
}

export interface IBarGraphConfiguration extends IBaseGraphEntry, Margins {
  type: "bar";
  data?: IGraphData;
  /** The tooltip of a bar, by its category. */
  xTitle?: TextSource<DatumDataType>;
  /** The share of a band that stays empty. */
  xPadding?: number;
  /** The categories to show. */
  xDomain?: readonly DatumDataType[];
  yDomain?: readonly [number, number];
  yFormat?: string;
  yLabel?: string;
}

export interface IXYDatum {
  xValue: number | Date;
  /** Missing: the line has a gap. */
  yValue?: number;
  /** A line for each. */
  group?: string;
}

export interface ILineGraphConfiguration extends IBaseGraphEntry<IXYDatum>, Margins {
  type: "line";
  data?: readonly IXYDatum[];
  /** The tooltip of a point. */
  xTitle?: TextSource<IXYDatum>;
  strokeWidth?: number;
  strokeLinejoin?: string;
  strokeLinecap?: string;
  xDomain?: readonly [number | Date, number | Date];
  xTickCount?: number;
  yDomain?: readonly [number, number];
  yTickCount?: number;
  /** How to write numbers, or the texts of the numbers that can stand there. */
  yFormat?: string | ((value: number) => string) | Readonly<Record<number, string>>;
  yLabel?: string;
  curve?: LineGraphCurve;
}

export type LineGraphCurve =
  "Basis" | "Bundle" | "Linear" | "Natural" | "Step" | "StepBefore" | "StepAfter";

export interface IPieDatum {
  name?: string;
  value: number;
}

export interface IPieGraphConfiguration extends IBaseGraphEntry<IPieDatum> {
  type: "pie";
  data?: readonly IPieDatum[];
  radius?: readonly [inner: number, outer: number];
  /** Radians from twelve o'clock, clockwise. */
  startAngle?: number;
  endAngle?: number;
  borderRadius?: number;
  borderColor?: string;
  borderWidth?: number;
  padAngle?: number;
  padRadius?: number;
  /** Labels beside the slices. */
  showValues?: boolean;
  /** Not used so far. */
  rotation?: string;
}
