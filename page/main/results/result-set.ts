import type { ResultStoreName } from "../../app";
import { type End, MessageType, pluralize, ui, uuid, type VisualExplainOptions } from "../../base";
import type { ColumnInfo, RowRecord, Sorting, StatusInfo } from "../../controls";
import { EditedRows } from "./edited-rows";
import { type EditingInfo, noEdits, type RowChanges, withChanges } from "./editing-info";
import type { RowId } from "./row-id";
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
  /** With the packet that ends the result. */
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

export interface ColumnWidth {
  width: number;
  /** The letters of the longest value that it has been fitted to. */
  longest: number;
  /** By the user. */
  isChosen: boolean;
}

/** What a result asks of the grid that shows its rows. */
export interface ShownGrid {
  /** Takes over what is still being typed, or drops it. False when that cannot be taken. */
  endCellEdit(isAccepted: boolean): boolean;
  /** Resolves when nothing is being typed; nothing when that is so now. */
  cellEditOver(): Promise<void> | undefined;
  /** Leads the keys to the cell that they left, or else to the first one. */
  enterCells(): void;
  /** Lets the rows stay where they are. */
  keepPlaces(): void;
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
  /** Those of them that are on their way to the table. */
  applying?: EditingInfo;
  /** The table may hold others by now, so that nothing is applied before they are read again. */
  isOutdated = false;
  /** Its rows lay in a file, and may be those of another connection. */
  isFromFile = false;
  /** Resolves when the rows are there that are read again after applying. */
  reading?: Promise<void>;
  /** How far each click on a page button leads, the first of them under way. */
  pageTurns: readonly number[] = [];
  /** Something is under way that takes its place. */
  isHeld = false;
  /** Of the last commit, until the next edit. */
  affectedRows?: number;
  /** Where a new grid begins, from 1. */
  topRowIndex = 1;
  /** How the last grid was sorted. */
  sorting: readonly Sorting[] = [];
  /** As the last grid had them, by field. Only figures longer than the longest by then widen one that was chosen. */
  readonly columnWidths = new Map<string, ColumnWidth>();
  /** That shows the rows now. */
  grid?: ShownGrid;

  /** With the user's changes in them. Empty while no grid is shown. */
  rows: RowRecord[] = [];
  readonly edited = new EditedRows(this);

  private readonly stored: StoredRows;
  private view?: RowsView;
  /** What is about to take the place of all rows. */
  private coming?: RowPacket[];

  constructor(
    readonly origin: Origin,
    private readonly owner: ResultOwner,
    readonly resultId = uuid(),
  ) {
    const place = { tabId: owner.tabId, store: owner.store, resultId };
    this.stored = new StoredRows(place, {
      // Else the half of a word would be lost, and the rest of it taken for the whole.
      beforeReplace: () => this.grid?.cellEditOver(),
      onLoss: () => {
        // Discarding changes would lose what the store doesn't have.
        this.updatable = false;
        this.changed();
      },
    });
  }

  get tabId(): string {
    return this.owner.tabId;
  }

  get isCommitting(): boolean {
    return this.applying !== undefined;
  }

  /** The user has asked for something else in its place. What he typed until that comes would be lost. */
  get isGoing(): boolean {
    return this.isHeld || this.pageTurns.some((count) => count !== 0);
  }

  /** Rows from a file can be edited once they are read again. */
  get isForRefresh(): boolean {
    return this.isFromFile && this.origin.repeatable && this.columns.some(({ inPK }) => inPK);
  }

  /** There are changes that would be lost with it. */
  get hasEdits(): boolean {
    return this.editing !== undefined && this.editing.rowChanges.size > 0;
  }

  get hasOtherPages(): boolean {
    return this.currentPage > 0 || this.hasMoreRows;
  }

  /** What a grid has to fit: it is built for these columns. */
  get layout(): string {
    return this.columns.map(({ title }) => title).join();
  }

  /**
   * Stores and shows a packet. All rows come anew from the first one of another page, or of a refresh. Until the
   * last one is there, the former rows stay.
   */
  add(packet: RowPacket, replace = false): void {
    if (replace) this.coming = [];
    const { coming } = this;
    if (!coming) {
      this.take(packet);
      this.stored.add(packet.rows);
      return;
    }
    coming.push(packet);
    if (!packet.executionInfo && !packet.image) return;
    this.coming = undefined;
    const packets = coming.map(({ rows }) => rows);
    const noteRead = this.edited.reading();
    this.stored.replace(packets, () => {
      Object.assign(this, { isFromFile: false, isOutdated: false });
      for (const each of coming) this.take(each);
      noteRead();
      this.follow(packets.flat(), packet.executionInfo?.type === undefined);
      this.changed();
    });
  }

  private take({ rows: _, ...packet }: RowPacket): void {
    // The catalogue tells it later, and the next new row may begin before.
    for (const column of packet.columns ?? []) {
      if (column.default !== undefined) continue;
      const former = this.columns.find(({ title }) => title === column.title);
      const { autoIncrement, declaredType, default: byDefault, nullable } = former ?? column;
      Object.assign(column, { autoIncrement, declaredType, default: byDefault, nullable });
    }
    const given = Object.entries(packet).filter(([, value]) => value !== undefined);
    const { layout } = this;
    Object.assign(this, Object.fromEntries(given));
    if (this.layout !== layout) this.columnWidths.clear();
    if (packet.columns || packet.executionInfo || packet.image) this.changed();
  }

  /** Gives a grid all rows: first those that have come, then those still to come. */
  attach(view: RowsView): End {
    const showRows: RowsView = (stored, replace) => {
      if (replace) this.rows = [];
      const rows = this.edited.shown(stored, replace);
      for (const row of rows) this.rows.push(row);
      view(rows, replace);
    };
    this.view = view;
    // New rows stand behind all others. In sorted rows, later ones would push away what is in view.
    const isWhole = this.edited.isTouched || this.sorting.length > 0;
    const atOnce = isWhole ? Number.POSITIVE_INFINITY : this.topRowIndex + 200;
    const detach = this.stored.attach(showRows, atOnce);
    return () => {
      detach();
      this.view = undefined;
      this.rows = [];
    };
  }

  /** The rows as the table has them, as far as is known here; perhaps only the first packets. */
  async readPackets(most?: number): Promise<RowRecord[][]> {
    const packets = await this.stored.packets(most);
    return packets.map((rows, index) => this.edited.stored(rows, index === packets.length - 1));
  }

  /** Starts edit mode, and may change something. */
  edit(change = (editing: EditingInfo): EditingInfo => editing): void {
    this.affectedRows = undefined;
    this.editing = change(this.editing ?? noEdits);
    this.changed();
  }

  /** Begins a row. It stands behind all others until it is applied, whatever becomes of these. */
  addRow(): RowRecord {
    const { change, row } = this.edited.add();
    this.rows.push(row);
    this.edit((editing) => withChanges(editing, [change]));
    return row;
  }

  /** The row may hold the new value already, in place of the former one. */
  editField(row: RowRecord, title: string, value: unknown, former: unknown): void {
    this.record([row], [this.edited.change(row, title, value, former)]);
    this.leaveEmptyEditMode();
  }

  /** It goes with the last change of a cell. */
  leaveEmptyEditMode(): void {
    if (this.editing?.rowChanges.size !== 0) return;
    this.editing = undefined;
    this.changed();
  }

  toggleDeleted(rows: readonly RowRecord[]): void {
    this.record(
      rows,
      rows.map((row) => this.edited.toggleDeleted(row)),
    );
  }

  private record(rows: readonly RowRecord[], changed: Parameters<typeof withChanges>[1]): void {
    this.edit((editing) => withChanges(editing, changed));
    // Others can have come in their place while a menu or a dialog was open.
    if (rows.some((row) => !this.rows.includes(row)))
      void this.showAgain(this.edited.withChanges());
  }

  /** Ends edit mode and shows the rows as they came. */
  async discardEdits(): Promise<void> {
    this.grid?.endCellEdit(false);
    const rows = this.edited.withoutChanges();
    this.editing = undefined;
    this.changed();
    await this.showAgain(rows);
  }

  /**
   * To be called when the changes have become those of the table, with what it has made of them. What was typed
   * into the same rows meanwhile, and other new ones, are still to be applied.
   */
  keepEdits({ rowChanges }: EditingInfo, made: ReadonlyMap<RowId, RowRecord>): void {
    this.grid?.keepPlaces();
    const left = this.rows.filter((row) => !rowChanges.get(this.edited.idOf(row))?.deleted);
    this.keepChanges(this.edited.apply(rowChanges, made));
    this.changed();
    if (left.length < this.rows.length) void this.showAgain(left);
  }

  /** Ends edit mode with the last change. */
  keepChanges(rowChanges: RowChanges): void {
    this.editing = rowChanges.size > 0 ? { ...noEdits, ...this.editing, rowChanges } : undefined;
  }

  private follow(read: RowRecord[], isWhole: boolean): void {
    if (!this.hasEdits) return;
    const { found, lost } = this.edited.find(read, isWhole);
    this.keepChanges(found);
    for (const text of lost) void ui.showWarningMessage(text);
  }

  private showAgain(rows: RowRecord[]): Promise<void> {
    this.rows = rows;
    return this.stored.showAgain(() => this.view?.([...this.rows], true));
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
