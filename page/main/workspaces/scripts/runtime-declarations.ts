import graphOptions from "../../results/graphs/graph-options?raw";

/** Tells the editor what script blocks find in scope. The script worker provides it. */
export const scriptRuntimeDeclarations = `${graphOptions.replaceAll(/^export /gm, "")}
interface IRequestState {
  type: string;
  msg: string;
}

/** What a query answers at a time. */
interface IResultSetData {
  requestId: string;
  requestState: IRequestState;
  /** In seconds. */
  executionTime?: number;
  rows: unknown[];
  columns: string[];
  totalRowCount: number;
}

/** A row, by the names of its columns. It can be whatever its query makes of it, such as a point of a line. */
type IDataRecord = any;
type DataRecords = IDataRecord[];

/** Adds a value as text to the output of this block. */
declare function print(value: unknown): void;

/** Runs a query, and gives each part of its answer as it arrives. */
declare function runSqlIterative(
  code: string, callback?: (result: IResultSetData) => void, params?: unknown[],
): void;

/** Runs a query, and gives all its rows at once. */
declare function runSqlWithCallback(
  code: string, callback?: (rows: DataRecords) => void, params?: unknown[],
): void;

/** Runs a query, and resolves with its rows. */
declare function runSql(code: string, params?: unknown[]): Promise<DataRecords>;

declare const Graph: {
  /** Shows graphs below this block. */
  render(options: IGraphOptions): void;
};

declare enum PieGraphLayout { Donut, ThickDonut, ThinDonut, Pie }

declare const PieGraph: {
  /** Shows rows as a pie. The keys tell which columns hold the names and values. */
  render(data: DataRecords, layout?: PieGraphLayout, keys?: { name: string; value: string }): void;
};

interface IDictionary { [key: string]: any }

/** Values that all blocks of this connection share. */
declare const $: IDictionary;
`;
