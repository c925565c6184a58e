import { ApplicationDB, ResultStoreName } from "../../app";
import { type End, uuid, type VisualExplainOptions } from "../../base";
import type { ColumnInfo, RowRecord, StatusInfo } from "../../controls";
import type { EditingInfo } from "./editing-info";

/** How a result came about: all that it takes to ask for another page of it, or for the same again. */
export interface Origin {
  /** As the user wrote it, before it was explained, paged or otherwise rewritten. */
  sql: string;
  /** Position of the statement in its block, from 0. */
  index?: number;
  /** Position of the result among those of one statement, from 0: a CALL can have several. */
  subIndex?: number;
  options: {
    params?: [name: string, value: string][];
    explain?: boolean;
    explainAnalyze?: boolean;
    forceSecondaryEngine?: boolean;
  };
  /** The one that was current when the statement ran. Edits go there, whatever is current by then. */
  schema: string;
  /** The statement only reads, so that it may be sent again without asking. */
  repeatable: boolean;
}

/** What arrives of a result at a time. */
export interface RowPacket {
  rows: RowRecord[];
  /** With the first packet, together with whether and in which table the rows can be edited. */
  columns?: ColumnInfo[];
  updatable?: boolean;
  /** As the query wrote it. */
  fullTableName?: string;
  /** Titles of the columns that have no value of the table alone: computed, renamed, doubled ones. */
  readOnlyTitles?: string[];
  /** With the packet that ends the result. Nothing can be edited before. */
  executionInfo?: StatusInfo;
  hasMoreRows?: boolean;
  /** From 0. */
  currentPage?: number;
  caption?: string;
  image?: ImageResult;
}

/** The picture of a query's plan. */
export interface ImageResult {
  mimeType: string;
  /** SVG text, or a data URL. */
  data: string;
  caption?: string;
  /** The plan begins at the right end. */
  scrollToRight?: boolean;
  /** For drawing the plan again with other options, without running the statement. */
  visualExplainPlan?: unknown;
  visualExplainOptions?: VisualExplainOptions;
  zoom?: number;
  showMinimap?: boolean;
}

/** Whoever keeps the results of a block. */
export interface ResultOwner {
  /** The document, under whose id the rows are stored. */
  readonly tabId: string;
  /** For documents when not given. */
  readonly store?: ResultStoreName;
  /** Something but the rows has changed. */
  changed(): void;
}

/** Beyond these, rows are only counted: neither stored nor shown. */
export const shownRowLimit = 100_000;

/** Shows rows below those it has, or in their place. */
type RowsView = (rows: RowRecord[], replace: boolean) => unknown;

/**
 * One result of a statement. It lives as long as the results of its block, shown or not. Its rows lie
 * in the result store, and in memory only while a grid shows them.
 */
export class ResultSet {
  readonly type = "resultSet";

  columns: ColumnInfo[] = [];
  updatable = false;
  fullTableName = "";
  readOnlyTitles: readonly string[] = [];
  /** None as long as rows are still to come. */
  executionInfo?: StatusInfo;
  hasMoreRows = false;
  currentPage = 0;
  caption?: string;
  image?: ImageResult;

  /** What the user has changed and not yet applied. None: not in edit mode. */
  editing?: EditingInfo;
  /** Of the last commit, until the next edit. */
  affectedRows?: number;
  /** Where a new grid begins, from 1. */
  topRowIndex = 1;
  /** Takes over what is still being typed, or drops it. There while a grid is shown. */
  endCellEdit?: (isAccepted: boolean) => void;

  /** With the user's changes in them. Empty while no grid is shown. */
  rows: RowRecord[] = [];

  /** Packets and views take turns, so that a view misses no row and gets none twice. */
  private queue: Promise<unknown> = Promise.resolve();
  private view?: RowsView;

  constructor(
    readonly origin: Origin,
    private readonly owner: ResultOwner,
    readonly resultId = uuid(),
  ) {}

  /** Stores and shows a packet. The first one of another page, or of a refresh, replaces all rows. */
  add({ rows, ...packet }: RowPacket, replace = false): void {
    const { columns, executionInfo } = packet;
    if (replace) this.executionInfo = undefined;
    for (const [name, value] of Object.entries(packet)) {
      if (value !== undefined) Object.assign(this, { [name]: value });
    }
    void this.inTurn(async () => {
      const db = await ApplicationDB.db;
      // The store keeps the order of these two, so there is nothing to wait for.
      if (replace) void db.deleteFromIndex(this.store, "resultIndex", [this.resultId]);
      const record = { tabId: this.owner.tabId, resultId: this.resultId, rows };
      db.add(this.store, record).catch(this.noteLostRows);
      this.show(rows, replace);
    });
    if (columns || executionInfo || packet.image) this.owner.changed();
  }

  /** Gives a grid all rows: first those that have come, then those still to come. */
  attach(view: RowsView): End {
    let isAttached = true;
    void this.inTurn(async () => {
      const rows = await this.storedRows();
      if (!isAttached) return;
      this.view = view;
      this.show(rows, true);
    });
    return () => {
      isAttached = false;
      if (this.view !== view) return;
      this.view = undefined;
      this.rows = [];
    };
  }

  /** Deletes the stored rows. */
  async remove(): Promise<void> {
    await this.inTurn(() => ApplicationDB.removeDataByResultIds(this.store, [this.resultId]));
  }

  private get store(): ResultStoreName {
    return this.owner.store ?? ResultStoreName.Document;
  }

  private inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    const turn = this.queue.then(work);
    this.queue = turn.catch(() => {});
    return turn;
  }

  private async storedRows(): Promise<RowRecord[]> {
    const db = await ApplicationDB.db;
    const packets = await db.getAllFromIndex<{ rows: RowRecord[] }>(
      this.store,
      "resultIndex",
      this.resultId,
    );
    return packets.flatMap(({ rows }) => rows);
  }

  private show(rows: RowRecord[], replace: boolean): void {
    if (!this.view) return;
    if (replace) this.rows = [];
    for (const row of rows) this.rows.push(row);
    this.view(rows, replace);
  }

  /** Discarding changes would lose what the store doesn't have. */
  private readonly noteLostRows = (): void => {
    this.updatable = false;
    this.owner.changed();
  };
}
