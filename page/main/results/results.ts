import { ApplicationDB, ResultStoreName } from "../../app";
import { type DBType, type End, uuid } from "../../base";
import {
  type ColumnInfo,
  convertRowsToObjects,
  generateColumnInfo,
  type RowRecord,
  type StatusInfo,
} from "../../controls";
import type { SqlExecutionResult } from "../../messaging/shell/db";

type RowsView = (rows: RowRecord[]) => void;

/** What a statement has answered. The rows lie in the result store, and in a grid while one is shown. */
export class ResultSet {
  readonly resultId = uuid();
  columns: ColumnInfo[] = [];
  statusInfo: StatusInfo = { text: "" };
  /** Of the table that the rows come from. Known before the columns: a grid is built only once. */
  primaryKey: string[] = [];
  fullTableName = "";
  /** Where a new grid begins. */
  topRowIndex = 1;
  /** What the user has typed and not yet applied. */
  readonly changes = new Map<RowRecord, Map<string, unknown>>();

  /** Takes over what is still being typed. There while a grid is shown. */
  endEdit?: () => void;

  /** Packets and views take turns, so that a view misses no row and gets none twice. */
  private queue: Promise<unknown> = Promise.resolve();
  private view?: RowsView;

  constructor(
    readonly sql: string,
    private readonly owner: { documentId: string; changed(): void },
  ) {}

  get updatable(): boolean {
    const { columns, primaryKey } = this;
    return primaryKey.length > 0 && columns.filter(({ inPK }) => inPK).length === primaryKey.length;
  }

  add({ columns, ...packet }: SqlExecutionResult, dbType: DBType): void {
    if (columns) {
      this.columns = generateColumnInfo(dbType, columns);
      for (const column of this.columns) column.inPK = this.primaryKey.includes(column.title);
    }
    const rows = convertRowsToObjects(this.columns, packet.rows);
    this.queue = this.queue.then(async () => {
      const record = { tabId: this.owner.documentId, resultId: this.resultId, rows };
      const db = await ApplicationDB.db;
      void db.add(ResultStoreName.Document, record);
      this.view?.(rows);
    });
    const { executionTime = 0, totalRowCount } = packet;
    if (totalRowCount !== undefined) {
      const time = (executionTime * 1000).toFixed(1);
      this.statusInfo = { text: `OK, ${totalRowCount} records retrieved in ${time}ms` };
    }
    if (columns || totalRowCount !== undefined) this.owner.changed();
  }

  /** Gives a grid all rows, those that have come and those still to come. */
  attach(view: RowsView): End {
    let isAttached = true;
    this.queue = this.queue.then(async () => {
      const db = await ApplicationDB.db;
      const { Document } = ResultStoreName;
      const stored = await db.getAllFromIndex<{ rows: RowRecord[] }>(
        Document,
        "resultIndex",
        this.resultId,
      );
      if (!isAttached) return;
      view(stored.flatMap(({ rows }) => rows));
      this.view = view;
    });
    return () => {
      isAttached = false;
      if (this.view === view) this.view = undefined;
    };
  }
}

/** The results of one block. */
export class Results {
  sets: ResultSet[] = [];
  /** The component that shows them, while there is one. */
  onChange?: () => void;

  constructor(readonly documentId: string) {}

  add(sql: string): ResultSet {
    const set = new ResultSet(sql, this);
    this.sets = [...this.sets, set];
    this.changed();
    return set;
  }

  clear(): void {
    this.sets = [];
    this.changed();
  }

  readonly changed = (): void => this.onChange?.();
}
