import { defaultCellValue, isDefaultCellValue } from "../../base";
import type { ColumnInfo, RowRecord } from "../../controls";
import { type EditingInfo, noEdits, type RowChange, type RowChanges } from "./editing-info";
import { copiedText } from "./grid/cell-texts";
import { areEqualValues } from "./grid/typed-values";
import { newRow } from "./new-row";
import { type RowId, rowId } from "./row-id";

/** The result that the rows are of. */
interface EditedResult {
  readonly columns: readonly ColumnInfo[];
  /** Those that a grid shows. */
  readonly rows: readonly RowRecord[];
  /** Still to be applied. */
  readonly editing?: EditingInfo;
  /** On its way to the table. */
  readonly applying?: EditingInfo;
}

/** What the table has taken at once. */
interface Applied {
  /** With what it has made of the rows, by what these were known by then. */
  changes: RowChanges;
  /** What they are known by since. None: deleted. */
  ids: ReadonlyMap<RowId, RowId>;
}

type Change = readonly [RowId, RowChange];

/** What a row is known by begins with it when that is not its key. No key looks like it. */
const unknown = "\x02";

/**
 * The rows of a result as the user sees them: as they were read, over that what the table has taken since, and
 * over that what is still to be applied.
 *
 * - A change belongs to a row, known by its key as it was read, and stands in it wherever the row comes.
 * - A row that the user has changed or added stays where it is, also when the query finds it no more, until he asks
 *   for the rows once more.
 * - What others have written where he types counts as not seen, so that he is asked before it is lost.
 * - When a row or column is gone that he has typed into, he is told what it was.
 */
export class EditedRows {
  /** Where the rows stay until the user sorts them, or asks for them once more. */
  places?: { sorting: string; byKey: ReadonlyMap<RowId | undefined, number> };

  /** Of rows that hold changes, or have held some: the key that they show may be changed, too. */
  private readonly ids = new WeakMap<RowRecord, RowId>();
  /** Since the rows were read. */
  private applied: readonly Applied[] = [];
  /** The rows that the user has changed or added, by title. */
  private readonly kept = new Map<RowId, RowRecord>();
  private idCount = 0;

  constructor(private readonly result: EditedResult) {}

  idOf(row: RowRecord): RowId {
    return this.ids.get(row) ?? rowId(this.keys.map(({ field }) => row[field]));
  }

  changeOf(row: RowRecord): RowChange | undefined {
    const id = this.ids.get(row);
    return id === undefined ? undefined : this.pending.get(id);
  }

  /** The user may see other rows than those that were read. */
  get isTouched(): boolean {
    return this.result.editing !== undefined || this.applied.length > 0 || this.kept.size > 0;
  }

  /** Something was typed into a row whose key the table has made, which nobody knows before it is read again. */
  get isWaiting(): boolean {
    return [...this.pending].some(([id, { added }]) => !added && id.startsWith(unknown));
  }

  /** Of the shown rows those that hold changes, or have held some. */
  get touched(): RowRecord[] {
    return this.result.rows.filter((row) => this.ids.has(row));
  }

  /** What the user sees of rows as they were read. His own stand behind the last of them. */
  shown(read: RowRecord[], isEnd: boolean): RowRecord[] {
    return this.laid(this.withKept(read, isEnd), isEnd, this.pending);
  }

  /** As the table has them, as far as that is known. */
  stored(read: RowRecord[], isEnd: boolean): RowRecord[] {
    return this.applied.reduce(
      (rows, { changes, ids }) => this.laid(rows, isEnd, changes, ids),
      read,
    );
  }

  /** The shown rows with all that is still to be applied. */
  withChanges(): RowRecord[] {
    return this.laid([...this.result.rows], false, this.pending);
  }

  /** The shown rows without what is still to be applied. */
  withoutChanges(): RowRecord[] {
    return this.result.rows.flatMap((row) => {
      const change = this.changeOf(row);
      if (!change) return [row];
      const former = Array.from(
        change.changes.keys(),
        (title) => [title, change.row[title]] as const,
      );
      return change.added ? [] : [this.written(row, former)];
    });
  }

  /** Begins a row. */
  add(): { row: RowRecord; change: Change } {
    const { columns } = this.result;
    const id = this.newId();
    const row = this.known(id, newRow(columns));
    const changes = new Map(columns.map(({ title }) => [title, defaultCellValue]));
    const rowIndex = Number.MAX_SAFE_INTEGER;
    return {
      row,
      change: [id, { row: this.seen(row), rowIndex, changes, added: true, deleted: false }],
    };
  }

  /** Puts a value in place of the former one. The row may hold it already. */
  change(row: RowRecord, title: string, value: unknown, former: unknown): Change {
    const [id, change] = this.hold(row, this.written(row, [[title, former]]));
    const changes = new Map(change.changes).set(title, value);
    // What is on its way to the table can only be changed once more.
    const isOpen = !change.added && !this.result.applying?.rowChanges.has(id);
    if (isOpen && this.isSame(title, value, change.row[title])) changes.delete(title);
    return [id, { ...change, changes }];
  }

  toggleDeleted(row: RowRecord): Change {
    const [id, change] = this.hold(row);
    return [id, { ...change, deleted: !change.deleted }];
  }

  /**
   * To be called when the table has taken changes, with what it has made of their rows. Answers those that are left:
   * what was typed meanwhile.
   */
  apply(rowChanges: RowChanges, made: ReadonlyMap<RowId, RowRecord>): RowChanges {
    const shown = new Map(this.touched.map((row) => [this.idOf(row), row]));
    const left = new Map([...this.pending].filter(([id]) => !rowChanges.has(id)));
    const applied = new Map<RowId, RowChange>();
    const ids = new Map<RowId, RowId>();
    for (const id of rowChanges.keys()) this.kept.delete(id);
    for (const [former, change] of rowChanges) {
      const latest = this.pending.get(former) ?? change;
      // What others have written where he types by now, he has not seen.
      const values = Object.entries(made.get(former) ?? {}).filter(
        ([title]) => change.changes.has(title) || !latest.changes.has(title),
      );
      const changes = new Map([...change.changes, ...values]);
      applied.set(former, { ...change, changes });
      const data = shown.get(former);
      if (change.deleted) {
        // Another row can have got its key.
        if (data) this.known(this.newId(), data);
        continue;
      }
      const row = { ...latest.row };
      for (const [title, value] of changes) {
        // What stands there by default has not been read yet.
        if (isDefaultCellValue(value)) delete row[title];
        else row[title] = value;
      }
      const isKnown = made.has(former);
      const id = isKnown ? this.idIn(row) : this.newId();
      ids.set(former, id);
      if (isKnown) this.kept.set(id, row);
      const later = new Map(
        [...latest.changes].filter(
          ([title, value]) => !this.isSame(title, value, change.changes.get(title)),
        ),
      );
      if (later.size > 0) left.set(id, { ...latest, row, changes: later, added: false });
      const settled = values.filter(([title]) => !later.has(title));
      if (data) this.known(id, Object.assign(data, this.written({}, settled)));
    }
    this.applied = [...this.applied, { changes: applied, ids }];
    if (this.places) {
      const { byKey, sorting } = this.places;
      // A key can be that of a row that is gone.
      const others = [...byKey].filter(([id]) => !rowChanges.has(id!));
      const own = Array.from(ids, ([former, id]) => [id, byKey.get(former)!] as const);
      this.places = { sorting, byKey: new Map([...others, ...own]) };
    }
    return left;
  }

  /** Answers what to call when the rows are there that are read now: they tell what the table has taken so far. */
  reading(): () => void {
    const { applied } = this;
    return () => {
      this.applied = this.applied.filter((each) => !applied.includes(each));
    };
  }

  /**
   * Finds the rows again that are still to be changed among those that were read, which may be the first ones only.
   * Answers also what was typed into those that are gone.
   */
  find(read: RowRecord[], isWhole: boolean): { found: RowChanges; lost: string[] } {
    const rows = new Map(this.withKept(read, true).map((row) => [this.idOf(row), row]));
    const found = new Map<RowId, RowChange>();
    const lost: string[] = [];
    for (const [id, change] of this.pending) {
      const data = rows.get(id);
      const isOnItsWay = change.added || this.result.applying?.rowChanges.has(id);
      if (isOnItsWay || !(data || isWhole)) {
        found.set(id, change);
        continue;
      }
      const row = data && this.seen(data);
      const changes = [...change.changes].filter(([title, value]) => {
        if (row && title in row) return !this.isSame(title, value, row[title]);
        const text = `The ${row ? "column" : "row"} that this was typed into can no longer be found: `;
        lost.push(text + copiedText(value, "text", false));
        return false;
      });
      if (!row || (changes.length === 0 && !change.deleted)) continue;
      // What others have written there meanwhile is hidden by his own words: he has not seen it.
      for (const [title] of changes) if (title in change.row) row[title] = change.row[title];
      found.set(id, { ...change, row, changes: new Map(changes) });
    }
    return { found, lost };
  }

  /** To be called when the user asks for the rows once more, or for others. */
  forget(): void {
    this.places = undefined;
    this.kept.clear();
  }

  private newId(): RowId {
    return `${unknown}${this.idCount++}`;
  }

  private get pending(): RowChanges {
    return (this.result.editing ?? noEdits).rowChanges;
  }

  private get keys(): ColumnInfo[] {
    return this.result.columns.filter(({ inPK }) => inPK);
  }

  private isSame(title: string, value: unknown, other: unknown): boolean {
    const column = this.result.columns.find((each) => each.title === title);
    return areEqualValues(value, other, column);
  }

  private withKept(read: RowRecord[], isEnd: boolean): RowRecord[] {
    const rows = this.stored(read, isEnd);
    if (!isEnd || this.kept.size === 0) return rows;
    const found = new Set(rows.map((row) => this.idOf(row)));
    // By the keys of today: the table can have others since.
    const missing = [...this.kept.values()].filter((row) => !found.has(this.idIn(row)));
    return [...rows, ...missing.map((row) => this.written({}, Object.entries(row)))];
  }

  /** The rows with changes in copies of them, and new ones behind the last. Deleted ones go when it is applied. */
  private laid(
    rows: RowRecord[],
    isEnd: boolean,
    changes: RowChanges,
    ids?: Applied["ids"],
  ): RowRecord[] {
    if (changes.size === 0) return rows;
    const copies = (data: RowRecord, former: RowId, change: RowChange) => {
      const id = ids ? ids.get(former) : former;
      return id === undefined ? [] : [this.known(id, this.written(data, change.changes))];
    };
    const laid = rows.flatMap((data) => {
      const id = this.idOf(data);
      const change = changes.get(id);
      return change ? copies(data, id, change) : [data];
    });
    for (const [id, change] of isEnd ? changes : [])
      if (change.added)
        laid.push(...copies(this.written({}, Object.entries(change.row)), id, change));
    return laid;
  }

  /** Knows the row from now on, whatever becomes of its key. */
  private hold(data: RowRecord, former = data): Change {
    const id = this.ids.get(data) ?? this.idOf(former);
    this.known(id, data);
    const change = this.pending.get(id);
    if (change) return [id, change];
    const rowIndex = this.result.rows.indexOf(data);
    const row = this.seen(former);
    return [id, { row, rowIndex, changes: new Map(), deleted: false, added: false }];
  }

  private known(id: RowId, data: RowRecord): RowRecord {
    this.ids.set(data, id);
    return data;
  }

  private idIn(row: RowRecord): RowId {
    return rowId(this.keys.map(({ title }) => row[title]));
  }

  /** By title, as the columns can come again at other places. */
  private seen(data: RowRecord): RowRecord {
    return Object.fromEntries(this.result.columns.map(({ field, title }) => [title, data[field]]));
  }

  /** A copy of the row with these values, by title. */
  private written(data: RowRecord, values: Iterable<readonly [string, unknown]>): RowRecord {
    const written = { ...data };
    for (const [title, value] of values) {
      const field = this.result.columns.find((column) => column.title === title)?.field;
      if (field !== undefined && !isDefaultCellValue(value)) written[field] = value;
    }
    return written;
  }
}
