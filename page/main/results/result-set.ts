import type { ResultStoreName } from "../../app";
import {
  defaultCellValue,
  type End,
  isDefaultCellValue,
  MessageType,
  pluralize,
  ui,
  uuid,
  type VisualExplainOptions,
} from "../../base";
import type { ColumnInfo, RowRecord, Sorting, StatusInfo } from "../../controls";
import {
  addRow,
  type EditingInfo,
  type FieldChange,
  newRowsOf,
  noEdits,
  recordEdit,
  toggleDeleted,
  withEdits,
  writeChanges,
} from "./editing-info";
import { areEqualValues } from "./grid/typed-values";
import { newRow } from "./new-row";
import { type RowsView, StoredRows } from "./stored-rows";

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

/** What arrives of a result at a time. What is not given stays as it is. */
export interface RowPacket {
  rows: RowRecord[];
  /** With the first packet, together with whether and in which table the rows can be edited. */
  columns?: ColumnInfo[];
  updatable?: boolean;
  /** As the query wrote it. */
  fullTableName?: string;
  /** Titles of the columns that have no value of the table alone: computed, renamed, doubled ones. */
  readOnlyTitles?: readonly string[];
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

/** By the titles of columns, which can come again at other places. */
export interface TitledValue {
  title: string;
  value: unknown;
}

interface KeyedChange {
  changes: readonly TitledValue[];
  deleted: boolean;
  /** What tells the row from others. */
  key: readonly TitledValue[];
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

/** Of a result whose other rows will never come. */
export function incomplete(rowCount: number): Pick<RowPacket, "executionInfo" | "updatable"> {
  const text = `Incomplete: ${pluralize("record", rowCount)} retrieved`;
  return { executionInfo: { type: MessageType.Warning, text }, updatable: false };
}

/** Beyond these, rows are only counted: neither stored nor shown. */
export const shownRowLimit = 100_000;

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
  /** The changes that are on their way to the table. */
  applying?: EditingInfo;
  /** Its rows are on their way once more: what is changed now would meet others at its place. */
  isReading = false;
  /** The table may hold others by now, so that nothing is changed before they are read again. */
  isOutdated = false;
  /** Its rows lay in a file, and may be those of another connection. */
  isFromFile = false;
  /** How far each click on a page button leads, the first of them under way. */
  pageTurns: readonly number[] = [];
  /** Of the last commit, until the next edit. */
  affectedRows?: number;
  /** Where a new grid begins, from 1. */
  topRowIndex = 1;
  /** How the last grid was sorted. */
  sorting: readonly Sorting[] = [];
  /** Where the rows stay until the user sorts them, or asks for them once more. */
  places?: { sorting: string; byKey: ReadonlyMap<string | undefined, number> };
  /** Lets the rows stay where they are. There while a grid is shown. */
  keepPlaces?: () => void;
  /** Those that the user has chosen, by field. Only figures longer than the longest by then widen them. */
  readonly columnWidths = new Map<string, { width: number; longest: number }>();
  /**
   * Takes over what is still being typed, or drops it. False when that cannot be taken. There while a
   * grid is shown.
   */
  endCellEdit?: (isAccepted: boolean) => boolean;
  /** Resolves when nothing is being typed; nothing when that is so now. There while a grid is shown. */
  cellEditOver?: () => Promise<void> | undefined;

  /** With the user's changes in them, and without new ones. Empty while no grid is shown. */
  rows: RowRecord[] = [];

  private readonly stored: StoredRows;
  /** Of rows that are on their way once more, and may come at other places. */
  private keyedChanges: KeyedChange[] = [];
  private newRowCount = 0;
  private shownGrid = "";

  constructor(
    readonly origin: Origin,
    private readonly owner: ResultOwner,
    readonly resultId = uuid(),
  ) {
    const place = { tabId: owner.tabId, store: owner.store, resultId };
    this.stored = new StoredRows(place, {
      // Else the half of a word would be lost, and the rest of it taken for the whole.
      beforeReplace: () => this.cellEditOver?.(),
      onLoss: () => {
        // Discarding changes would lose what the store doesn't have.
        this.updatable = false;
        this.changed();
      },
      onShown: () => this.changed(),
    });
  }

  get tabId(): string {
    return this.owner.tabId;
  }

  get isCommitting(): boolean {
    return this.applying !== undefined;
  }

  /** The rows can be edited, once all are there. */
  get isEditable(): boolean {
    const { executionInfo, isOnItsWay, stored, updatable } = this;
    const isComplete = executionInfo !== undefined && !stored.isShowing;
    return updatable && !isOnItsWay && isComplete && executionInfo.type === undefined;
  }

  /** There are changes that would be lost with it. */
  get hasEdits(): boolean {
    return (this.editing?.rowChanges.size ?? 0) + this.keyedChanges.length > 0;
  }

  /** Others will soon stand in place of the rows. What is typed meanwhile is kept by their keys. */
  get isOnItsWay(): boolean {
    return this.updatable && (this.isCommitting || this.isReading || this.isOutdated);
  }

  /** What a grid has to fit: it is built for these columns. */
  get layout(): string {
    return [this.updatable, ...this.columns.map(({ title }) => title)].join();
  }

  /** Changes when another grid is to be built, but not under the hands of somebody who types. */
  get gridKey(): string {
    if (!this.cellEditOver?.()) this.shownGrid = this.layout;
    return this.shownGrid;
  }

  /** Stores and shows a packet. The first one of another page, or of a refresh, replaces all rows. */
  add({ rows, ...packet }: RowPacket, replace = false): void {
    if (replace) {
      Object.assign(this, { executionInfo: undefined, isOutdated: false, isFromFile: false });
    }
    // The catalogue tells it later, and the next new row may begin before.
    for (const column of packet.columns ?? []) {
      const former = this.columns.find(({ title }) => title === column.title);
      column.autoIncrement ||= former?.autoIncrement ?? false;
    }
    const given = Object.entries(packet).filter(([, value]) => value !== undefined);
    Object.assign(this, Object.fromEntries(given));
    this.stored.add(rows, replace);
    if (packet.columns || packet.executionInfo || packet.image) this.changed();
  }

  /** Gives a grid all rows: first those that have come, then those still to come. */
  attach(view: RowsView): End {
    const showRows: RowsView = (stored, replace) => {
      if (replace) this.rows = [];
      for (const row of stored) this.rows.push(row);
      if (!replace) return view(stored, false);
      withEdits(this.rows, this.editing);
      const changes = [...(this.editing?.rowChanges.values() ?? [])];
      view([...this.rows, ...changes.flatMap(({ row }) => (row ? [row] : []))], true);
    };
    // Edits are kept by the place of their row. In sorted rows, later ones would push away what is in view.
    const isWhole = this.editing !== undefined || this.sorting.length > 0;
    const atOnce = isWhole ? Number.POSITIVE_INFINITY : this.topRowIndex + 200;
    const detach = this.stored.attach(showRows, atOnce);
    return () => {
      detach();
      this.rows = [];
    };
  }

  /** The rows as they came, without changes that are not applied yet; perhaps only the first packets. */
  readPackets(most?: number): Promise<RowRecord[][]> {
    return this.stored.packets(most);
  }

  /** Starts edit mode, and may change something. */
  edit(change = (editing: EditingInfo): EditingInfo => editing): void {
    this.affectedRows = undefined;
    this.editing = change(this.editing ?? noEdits);
    this.changed();
  }

  /** Begins a row. It stands behind all others until it is applied, whatever becomes of these. */
  addRow(): RowRecord {
    const row = newRow(this.columns);
    const changes = this.columns.map(({ field }) => ({ field, value: defaultCellValue }));
    const rowIndex = shownRowLimit + this.newRowCount++;
    this.edit((editing) => addRow(editing, rowIndex, changes, row));
    return row;
  }

  /** The row that `editing` has changes for, while a grid is shown. */
  rowAt(rowIndex: number): RowRecord {
    return this.editing?.rowChanges.get(rowIndex)?.row ?? this.rows[rowIndex];
  }

  /** -1 when other rows have come in the place of this one. */
  indexOf(row: RowRecord): number {
    const changes = [...(this.editing?.rowChanges ?? [])];
    return changes.find(([, change]) => change.row === row)?.[0] ?? this.rows.indexOf(row);
  }

  /** Changes a row wherever it stands when all have come. */
  async editByKey(change: TitledValue, key: readonly TitledValue[]): Promise<void> {
    this.keyedChanges.push({ changes: [change], deleted: false, key });
    if (!this.isOnItsWay) await this.followRows();
  }

  /** To be called before the rows are asked for once more. */
  startReading(): void {
    this.isReading = true;
    this.detachEdits();
    this.changed();
  }

  /** Keeps changes of rows for when these come again, and new rows but those that may be among them. */
  detachEdits(applied?: EditingInfo): void {
    const changed = [...(this.editing?.rowChanges.values() ?? [])];
    for (const { added, changes, deleted, pkValues } of changed) {
      if (!added) this.keep(changes, pkValues, deleted);
    }
    if (changed.length > 0) this.editing = newRowsOf(this.editing, applied);
  }

  /** Gives what was typed meanwhile to the rows that it was meant for, once all have come. */
  async followRows(): Promise<void> {
    while (this.keyedChanges.length > 0 && !this.isOutdated) {
      const rows = withEdits((await this.readPackets()).flat(), this.editing);
      for (const change of this.keyedChanges.splice(0)) this.follow(change, rows);
      await this.stored.showAgain();
    }
  }

  /** Ends edit mode and shows the rows as they came. */
  async discardEdits(): Promise<void> {
    this.endCellEdit?.(false);
    this.editing = undefined;
    this.keyedChanges = [];
    this.changed();
    await this.stored.showAgain();
  }

  /**
   * To be called when the changes have become those of the table, which has given numbers to new rows. What
   * was typed into these meanwhile, and other new rows, are still to be applied.
   */
  async keepEdits(applied: EditingInfo, numbers: ReadonlyMap<number, RowRecord>): Promise<void> {
    const { columns, editing } = this;
    for (const [rowIndex, number] of numbers) Object.assign(this.rowAt(rowIndex) ?? {}, number);
    this.editing = newRowsOf(editing, applied);
    this.keepPlaces?.();
    this.changed();
    await this.stored.change((stored) => {
      const rows = withEdits(stored, applied);
      for (const [rowIndex, { added, changes }] of applied.rowChanges) {
        if (!added) continue;
        const row = { ...writeChanges(newRow(columns), changes), ...numbers.get(rowIndex) };
        rows[rowIndex] = row;
        const latest = editing?.rowChanges.get(rowIndex)?.changes ?? [];
        const later = latest.filter((change) => !changes.includes(change));
        const key = this.keys.map(({ field }) => row[field]);
        if (later.length > 0) this.keep(later, key);
      }
      // It closes the gap before the new ones, too.
      return rows.filter((_, rowIndex) => !applied.rowChanges.get(rowIndex)?.deleted);
    });
    await this.stored.showAgain();
  }

  /** For the row with that key, wherever it comes again. */
  private keep(changes: readonly FieldChange[], pkValues: readonly unknown[], deleted = false) {
    const titles = new Map(this.columns.map(({ field, title }) => [field, title]));
    this.keyedChanges.push({
      changes: changes.map(({ field, value }) => ({ title: titles.get(field)!, value })),
      deleted,
      key: this.keys.map(({ title }, index) => ({ title, value: pkValues[index] })),
    });
  }

  private get keys(): ColumnInfo[] {
    return this.columns.filter(({ inPK }) => inPK);
  }

  private follow({ changes, deleted, key }: KeyedChange, rows: RowRecord[]): void {
    const fields = new Map(this.columns.map(({ field, title }) => [title, field]));
    const known = key.map(({ title, value }) => ({ field: fields.get(title) ?? "", value }));
    const isMeant = (row: RowRecord) =>
      known.every(({ field, value }) => areEqualValues(row[field], value));
    const rowIndex = this.updatable && key.length > 0 ? rows.findIndex(isMeant) : -1;
    // With another key, or without any, there can be several.
    const row = rowIndex === rows.findLastIndex(isMeant) ? rows[rowIndex] : undefined;
    const pkValues = this.keys.map(({ field }) => row?.[field]);
    for (const { title, value } of changes) {
      const field = fields.get(title);
      if (!row || field === undefined) {
        const place = row ? "column" : "row";
        const text = `The ${place} that this was typed into can no longer be found: ${value}`;
        void ui.showWarningMessage(text);
      } else if (!areEqualValues(row[field], value)) {
        const change = { field, value, former: row[field] };
        if (!isDefaultCellValue(value)) row[field] = value;
        this.followEdit((editing) => recordEdit(editing, rowIndex, change, pkValues));
      }
    }
    if (row && deleted)
      this.followEdit((editing) => toggleDeleted(editing, [[rowIndex, pkValues]]));
  }

  /** What a commit had to say that has failed meanwhile is still to be read. */
  private followEdit(change: (editing: EditingInfo) => EditingInfo): void {
    this.edit((editing) => ({ ...change(editing), errors: editing.errors }));
  }

  /** Deletes the stored rows. */
  remove(): Promise<void> {
    return this.stored.remove();
  }

  /** To be called after any change but one of the rows. */
  changed(): void {
    this.owner.changed();
  }
}
