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
  type EditingInfo,
  noEdits,
  type RowChange,
  type RowChanges,
  withChanges,
} from "./editing-info";
import { copiedText } from "./grid/cell-texts";
import { areEqualValues } from "./grid/typed-values";
import { newRow } from "./new-row";
import { type RowId, rowId } from "./row-id";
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

  /** With the user's changes in them. Empty while no grid is shown. */
  rows: RowRecord[] = [];

  private readonly stored: StoredRows;
  private view?: RowsView;
  /** Of rows that hold changes, perhaps in their keys. */
  private readonly ids = new WeakMap<RowRecord, RowId>();
  /** What the table has taken since its rows were read. */
  private applied: readonly RowChanges[] = [];
  /** The rows that the user has changed or added, by title. They stay until he asks for the rows once more. */
  private readonly kept = new Map<RowId, RowRecord>();
  /** What is about to take the place of all rows. */
  private coming?: RowPacket[];
  private newRowCount = 0;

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
    });
  }

  get tabId(): string {
    return this.owner.tabId;
  }

  get isCommitting(): boolean {
    return this.applying !== undefined;
  }

  /** There are changes that would be lost with it. */
  get hasEdits(): boolean {
    return this.editing !== undefined && this.editing.rowChanges.size > 0;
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
    const { applied, coming } = this;
    if (!coming) {
      this.take(packet);
      this.stored.add(packet.rows);
      return;
    }
    coming.push(packet);
    if (!packet.executionInfo && !packet.image) return;
    this.coming = undefined;
    const packets = coming.map(({ rows }) => rows);
    this.stored.replace(packets, () => {
      Object.assign(this, { isFromFile: false, isOutdated: false });
      for (const each of coming) this.take(each);
      this.applied = this.applied.filter((each) => !applied.includes(each));
      this.follow(packets.flat(), packet.executionInfo?.type === undefined);
      this.changed();
    });
  }

  private take({ rows: _, ...packet }: RowPacket): void {
    // The catalogue tells it later, and the next new row may begin before.
    for (const column of packet.columns ?? []) {
      if (column.default !== undefined) continue;
      const former = this.columns.find(({ title }) => title === column.title);
      const { autoIncrement, default: byDefault, nullable } = former ?? column;
      Object.assign(column, { autoIncrement, default: byDefault, nullable });
    }
    const given = Object.entries(packet).filter(([, value]) => value !== undefined);
    Object.assign(this, Object.fromEntries(given));
    if (packet.columns || packet.executionInfo || packet.image) this.changed();
  }

  /** Gives a grid all rows: first those that have come, then those still to come. */
  attach(view: RowsView): End {
    const showRows: RowsView = (stored, replace) => {
      if (replace) this.rows = [];
      const rows = this.laid(this.withKept(stored, replace), replace, this.editing?.rowChanges);
      for (const row of rows) this.rows.push(row);
      view(rows, replace);
    };
    this.view = view;
    // New rows stand behind all others. In sorted rows, later ones would push away what is in view.
    const isChanged = this.editing || this.applied.length > 0 || this.kept.size > 0;
    const isWhole = isChanged || this.sorting.length > 0;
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
    return packets.map((rows, index) => this.withApplied(rows, index === packets.length - 1));
  }

  /** Starts edit mode, and may change something. */
  edit(change = (editing: EditingInfo): EditingInfo => editing): void {
    this.affectedRows = undefined;
    this.editing = change(this.editing ?? noEdits);
    this.changed();
  }

  /** Begins a row. It stands behind all others until it is applied, whatever becomes of these. */
  addRow(): RowRecord {
    const row = this.seen(newRow(this.columns));
    const changes = new Map(this.columns.map(({ title }) => [title, defaultCellValue]));
    const rowIndex = shownRowLimit + this.newRowCount++;
    // No key looks like this.
    const id = `\x02${rowIndex}`;
    const added = new Map([[id, { row, rowIndex, changes, added: true, deleted: false }]]);
    const [shown] = this.laid([], true, added);
    this.rows.push(shown);
    this.edit((editing) => withChanges(editing, [...added]));
    return shown;
  }

  /** The row may hold the new value already, in place of the former one. */
  editField(row: RowRecord, title: string, value: unknown, former: unknown): void {
    const [id, change] = this.held(row, this.written(row, [[title, former]]));
    const changes = new Map(change.changes).set(title, value);
    // What is on its way to the table can only be changed once more.
    const isOpen = !change.added && !this.applying?.rowChanges.has(id);
    if (isOpen && areEqualValues(value, change.row[title])) changes.delete(title);
    this.record([row], [[id, { ...change, changes }]]);
  }

  toggleDeleted(rows: readonly RowRecord[]): void {
    const toggled = rows.map((row) => {
      const [id, change] = this.held(row);
      return [id, { ...change, deleted: !change.deleted }] as const;
    });
    this.record(rows, toggled);
  }

  private record(
    rows: readonly RowRecord[],
    changed: readonly (readonly [RowId, RowChange])[],
  ): void {
    this.edit((editing) => withChanges(editing, changed));
    // Others can have come in their place while a menu or a dialog was open.
    if (rows.some((row) => !this.rows.includes(row)))
      void this.showAgain(this.laid(this.rows, false, this.editing?.rowChanges));
  }

  /** Of the shown rows those that hold changes, or have held some. */
  get heldRows(): RowRecord[] {
    return this.rows.filter((row) => this.ids.has(row));
  }

  changeOf(row: RowRecord): RowChange | undefined {
    const id = this.ids.get(row);
    return id === undefined ? undefined : this.editing?.rowChanges.get(id);
  }

  /** Of a row that is shown. */
  idOf(row: RowRecord): RowId {
    return this.ids.get(row) ?? rowId(this.keys.map(({ field }) => row[field]));
  }

  /** Ends edit mode and shows the rows as they came. */
  async discardEdits(): Promise<void> {
    this.endCellEdit?.(false);
    const rows = this.rows.flatMap((row) => {
      const { added, changes = [], row: seen = {} } = this.changeOf(row) ?? {};
      const former = Array.from(changes, ([title]) => [title, seen[title]] as const);
      return added ? [] : [this.written(row, former)];
    });
    this.editing = undefined;
    this.changed();
    await this.showAgain(rows);
  }

  /**
   * To be called when the changes have become those of the table, with what it has made of them. What was typed
   * into the same rows meanwhile, and other new ones, are still to be applied.
   */
  keepEdits({ rowChanges }: EditingInfo, taken: ReadonlyMap<RowId, RowRecord>): void {
    this.keepPlaces?.();
    const ids = new Map<RowId, RowId>();
    for (const id of rowChanges.keys()) this.kept.delete(id);
    const gone = new Set(this.rows.filter((row) => this.changeOf(row)?.deleted));
    const shown = new Map(this.heldRows.map((row) => [this.idOf(row), row]));
    const edited = this.editing?.rowChanges ?? rowChanges;
    const left = new Map([...edited].filter(([id]) => !rowChanges.has(id)));
    const applied = new Map<RowId, RowChange>();
    for (const [id, change] of rowChanges) {
      const latest = edited.get(id) ?? change;
      // What others have written where he types by now, he has not seen.
      const values = Object.entries(taken.get(id) ?? {}).filter(
        ([title]) => change.changes.has(title) || !latest.changes.has(title),
      );
      const changes = new Map([...change.changes, ...values]);
      applied.set(id, { ...change, changes });
      const later = new Map(
        [...latest.changes].filter(
          ([title, value]) => !areEqualValues(value, change.changes.get(title)),
        ),
      );
      const row = { ...latest.row };
      for (const [title, value] of changes) {
        if (!isDefaultCellValue(value)) row[title] = value;
        // What stands there by default has not been read yet.
        else if (!this.keys.some((key) => key.title === title)) delete row[title];
      }
      const known = rowId(this.keys.map(({ title }) => row[title]));
      if (!change.deleted) ids.set(id, known);
      const isKnown = !this.keys.some(({ title }) => isDefaultCellValue(changes.get(title)));
      if (isKnown && !change.deleted) this.kept.set(known, row);
      if (later.size > 0) left.set(known, { ...latest, row, changes: later, added: false });
      const data = shown.get(id);
      const settled = values.filter(([title]) => !later.has(title));
      if (data) this.ids.set(Object.assign(data, this.written({}, settled)), known);
    }
    this.applied = [...this.applied, applied];
    this.keepChanges(left);
    if (this.places) {
      const { byKey, sorting } = this.places;
      // A key can be that of a row that is gone.
      const others = [...byKey].filter(([id]) => !rowChanges.has(id!));
      const own = Array.from(ids, ([id, known]) => [known, byKey.get(id)!] as const);
      this.places = { sorting, byKey: new Map([...others, ...own]) };
    }
    this.changed();
    if (gone.size > 0) void this.showAgain(this.rows.filter((row) => !gone.has(row)));
  }

  /** Ends edit mode with the last change. */
  keepChanges(rowChanges: RowChanges): void {
    this.editing = rowChanges.size > 0 ? { ...noEdits, ...this.editing, rowChanges } : undefined;
  }

  /** Changes belong to the same rows when these come again. The user is told of those that are gone. */
  private follow(stored: RowRecord[], isWhole: boolean): void {
    if (!this.hasEdits) return;
    const rows = new Map(this.withKept(stored, true).map((row) => [this.idOf(row), row]));
    const left = new Map<RowId, RowChange>();
    for (const [id, change] of this.editing!.rowChanges) {
      const data = rows.get(id);
      const isOnItsWay = change.added || this.applying?.rowChanges.has(id);
      if (isOnItsWay || !(data || isWhole)) left.set(id, change);
      if (left.has(id)) continue;
      const row = data && this.seen(data);
      const changes = [...change.changes].filter(([title, value]) => {
        if (row && title in row) return !areEqualValues(value, row[title]);
        const text = `The ${row ? "column" : "row"} that this was typed into can no longer be found: `;
        void ui.showWarningMessage(text + copiedText(value, "text", false));
        return false;
      });
      if (!row || (changes.length === 0 && !change.deleted)) continue;
      // What others have written there meanwhile is hidden by his own words: he has not seen it.
      for (const [title] of changes) if (title in change.row) row[title] = change.row[title];
      left.set(id, { ...change, row, changes: new Map(changes) });
    }
    this.keepChanges(left);
  }

  /** The rows, and behind them those that the user has changed and that the query no longer finds. */
  private withKept(stored: RowRecord[], isEnd: boolean): RowRecord[] {
    const rows = this.withApplied(stored, isEnd);
    if (!isEnd || this.kept.size === 0) return rows;
    // By the keys of today: the table can have others since.
    const found = new Set(rows.map((row) => this.idOf(row)));
    const kept = Array.from(this.kept.values(), (row) => this.written({}, Object.entries(row)));
    return [...rows, ...kept.filter((row) => !found.has(this.idOf(row)))];
  }

  private withApplied(stored: RowRecord[], isEnd: boolean): RowRecord[] {
    return this.applied.reduce((rows, changes) => this.laid(rows, isEnd, changes, true), stored);
  }

  /** The rows with changes in copies of them, and new ones at the end. What is applied has its new key. */
  private laid(
    stored: RowRecord[],
    isEnd: boolean,
    rowChanges: RowChanges = noEdits.rowChanges,
    isApplied = false,
  ): RowRecord[] {
    if (rowChanges.size === 0) return stored;
    const copies = (row: RowRecord, id: RowId, { changes, deleted }: RowChange) => {
      const copy = this.written(row, changes);
      if (!isApplied) this.ids.set(copy, id);
      return isApplied && deleted ? [] : [copy];
    };
    const rows = stored.flatMap((row) => {
      const id = this.idOf(row);
      const change = rowChanges.get(id);
      return change ? copies(row, id, change) : [row];
    });
    for (const [id, change] of isEnd ? rowChanges : [])
      if (change.added)
        rows.push(...copies(this.written({}, Object.entries(change.row)), id, change));
    return rows;
  }

  /** A copy of the row with these values, by title. */
  private written(row: RowRecord, values: Iterable<readonly [string, unknown]>): RowRecord {
    const written = { ...row };
    for (const [title, value] of values) {
      const field = this.columns.find((column) => column.title === title)?.field;
      if (field !== undefined && !isDefaultCellValue(value)) written[field] = value;
    }
    return written;
  }

  private seen(row: RowRecord): RowRecord {
    return Object.fromEntries(this.columns.map(({ field, title }) => [title, row[field]]));
  }

  /** Knows the row from now on, whatever becomes of its key. */
  private held(row: RowRecord, former = row): readonly [RowId, RowChange] {
    const id = this.ids.get(row) ?? this.idOf(former);
    this.ids.set(row, id);
    const known = this.editing?.rowChanges.get(id);
    if (known) return [id, known];
    const [seen, rowIndex] = [this.seen(former), this.rows.indexOf(row)];
    return [id, { row: seen, rowIndex, changes: new Map(), deleted: false, added: false }];
  }

  private get keys(): ColumnInfo[] {
    return this.columns.filter(({ inPK }) => inPK);
  }

  private showAgain(rows: RowRecord[]): Promise<void> {
    this.rows = rows;
    return this.stored.showAgain(() => this.view?.([...this.rows], true));
  }

  /** To be called when the user asks for the rows once more, or for others. */
  forgetPlaces(): void {
    this.places = undefined;
    this.kept.clear();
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
