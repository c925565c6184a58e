import type { ResultStoreName } from "../../../app/results/application-db";
import { Listeners } from "../../../base/listeners";
import type { QueryType } from "../../../base/statement-kinds";
import { LoadingState } from "../../../base/ui-enums";
import { announce } from "../../../controls/announce";
import { type Origin, type ResultOwner, ResultSet } from "../../results/result-set";
import { RunState } from "./loading-state";
import {
  addOutput,
  asOutput,
  isOnlyText,
  kindOf,
  noResult,
  type ResultData,
  without,
} from "./result-data";
import type { RenderOptions, ResultOptions, ResultRecord, RowsRecord } from "./result-records";

/**
 * The result area of a block: what its last run has answered, and how the user wants to see it. It
 * lives as long as the block, shown or not, and takes data at any time.
 */
export class PresentationInterface implements ResultOwner {
  data: ResultData = noResult;
  /** The tab shown, from 1; 0 is that of the texts. */
  currentSet = 1;
  /** Only when the user has dragged it. */
  currentHeight?: number;
  /** What the content took when it was last drawn. */
  contentHeight?: number;
  maximizedResult = false;
  showIndexes = false;

  /** Called when the block begins to wait, to load or to rest. */
  onRunStateChange?: () => void;
  private readonly listeners = new Listeners();
  /** Tells when the results, or the way to show them, have changed. */
  readonly subscribe = this.listeners.add;
  private timer?: ReturnType<typeof setTimeout>;
  private hasNews = false;
  private readonly run = new RunState(() => this.onRunStateChange?.());

  constructor(
    readonly tabId: string,
    readonly store?: ResultStoreName,
  ) {}

  get sets(): readonly ResultSet[] {
    return this.data.sets;
  }

  get loadingState(): LoadingState {
    return this.run.state;
  }

  executionStarts(state?: LoadingState): void {
    this.run.start(state);
  }

  executionEnded(): void {
    this.run.note("end");
    this.showNews();
    const { output, sets } = this.data;
    announce(sets.at(-1)?.executionInfo?.text ?? "");
    announce(output.at(-1)?.content ?? "");
  }

  /** Takes over a piece of what a run answers. */
  addResultData(
    record: ResultRecord,
    options: ResultOptions,
    render?: RenderOptions,
    queryType?: QueryType,
  ): void {
    this.run.note("data");
    if (record.type === "resultSetRows") this.addRows(record, options, queryType);
    else if (record.type === "text") this.data = addOutput(this.data, record.text ?? []);
    else {
      // What a script has printed stays, below its graph.
      const { output } = record.type === "graphData" ? this.data : noResult;
      this.data = { ...noResult, output, panel: record };
    }
    this.show(render);
  }

  /** Rows can still be on their way to them. */
  private readonly closed = new Set<string>();

  /** Drops one result, or all with the stored rows. */
  async clearResult(resultId?: string): Promise<void> {
    const { data } = this;
    if (resultId !== undefined) this.closed.add(resultId);
    const isGone = (set: ResultSet) => resultId === undefined || set.resultId === resultId;
    this.data = resultId === undefined ? noResult : without(data, resultId);
    // No button would lead back from the last one to the text behind.
    const isLast = resultId !== undefined && !kindOf(this.data);
    // What was chosen among the former results means nothing for the next ones.
    this.show({
      currentSet: resultId === undefined ? 1 : undefined,
      maximized: isLast ? false : undefined,
    });
    await Promise.all(data.sets.filter(isGone).map((set) => set.remove()));
  }

  /** Drops the results, and how they were shown. */
  removeResult(): Promise<void> {
    Object.assign(this, { currentHeight: undefined, maximizedResult: false });
    return this.clearResult();
  }

  setResult(data: ResultData, render?: RenderOptions): void {
    this.data = data;
    this.show(render);
  }

  show({ currentSet, manualHeight, maximized, showIndexes }: RenderOptions = {}): void {
    this.currentSet = currentSet ?? this.currentSet;
    this.currentHeight = manualHeight ?? this.currentHeight;
    this.maximizedResult = maximized ?? this.maximizedResult;
    this.showIndexes = showIndexes ?? this.showIndexes;
    if (this.currentSet > this.data.sets.length) this.currentSet = 1;
    this.changed();
  }

  /** During a run, news comes too fast to be drawn piece by piece: all but the first waits a little. */
  readonly changed = (): void => {
    if (this.timer !== undefined) {
      this.hasNews = true;
      return;
    }
    this.listeners.tell();
    if (this.loadingState === LoadingState.Idle) return;
    const isLong = this.data.output.length > longOutput;
    this.timer = setTimeout(this.showNews, isLong ? longPause : newsPause);
  };

  private readonly showNews = (): void => {
    clearTimeout(this.timer);
    this.timer = undefined;
    if (this.hasNews) this.changed();
    this.hasNews = false;
  };

  private addRows(record: RowsRecord, options: ResultOptions, queryType?: QueryType): void {
    const { type: _, ...packet } = record;
    const { origin = unknownOrigin, replaceData, resultId } = options;
    if (this.closed.has(resultId)) return;
    const known = this.data.sets.find((set) => set.resultId === resultId);
    if (!known && isOnlyText(this.data, record, queryType)) {
      const output = [...this.data.output, asOutput(record, options)];
      this.data = { ...this.data, output };
      return;
    }
    const set = known ?? new ResultSet(origin, this, resultId);
    const { output, sets } = this.data;
    if (!known) this.data = { output, sets: [...sets, set] };
    set.add(packet, replaceData);
  }
}

/** In milliseconds. */
const newsPause = 250;
/** Nobody reads along any more, and drawing would take its time from the run. */
const longPause = 1000;
/** So many texts. */
const longOutput = 200;

/** For rows that no statement can be asked for again. */
const unknownOrigin: Origin = { sql: "", options: {}, schema: "", repeatable: false };
