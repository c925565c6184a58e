import { ApplicationDB, ResultStoreName } from "../../app";
import type { End } from "../../base";
import type { RowRecord } from "../../controls";

/** Shows rows below those it has, or in their place. */
export type RowsView = (rows: RowRecord[], replace: boolean) => unknown;

export interface StoredPlace {
  resultId: string;
  /** The document or console that the rows go with. */
  tabId: string;
  /** That of documents when not given. */
  store?: ResultStoreName;
}

/**
 * The rows of a result as they came, in the browser's storage. Packets and views take turns, so that
 * a view misses no row and gets none twice.
 */
export class StoredRows {
  private lastTurn: Promise<unknown> = Promise.resolve();
  private view?: RowsView;
  /** Packets on their way into the storage, which takes its time while many come. */
  private readonly unsaved = new Set<RowRecord[]>();
  private hasSaved = false;
  private readonly store: ResultStoreName;

  constructor(
    private readonly place: StoredPlace,
    /** The storage is full, for example. */
    private readonly onLoss: () => void,
  ) {
    this.store = place.store ?? ResultStoreName.Document;
  }

  add(rows: RowRecord[], replace = false): void {
    void this.inTurn(async () => {
      await this.write(rows, replace);
      this.view?.(rows, replace);
    });
  }

  /** First the view gets the rows that have come, then those still to come. */
  attach(view: RowsView): End {
    let isAttached = true;
    void this.inTurn(async () => {
      const rows = await this.read();
      if (!isAttached) return;
      this.view = view;
      view(rows, true);
    });
    return () => {
      isAttached = false;
      if (this.view === view) this.view = undefined;
    };
  }

  /** Shows all rows once more. */
  showAgain(): Promise<void> {
    return this.inTurn(async () => {
      if (this.view) this.view(await this.read(), true);
    });
  }

  change(change: (rows: RowRecord[]) => RowRecord[]): Promise<void> {
    return this.inTurn(async () => this.write(change(await this.read()), true));
  }

  remove(): Promise<void> {
    const { resultId } = this.place;
    return this.inTurn(() => ApplicationDB.removeDataByResultIds(this.store, [resultId]));
  }

  private inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    const turn = this.lastTurn.then(work);
    this.lastTurn = turn.catch(() => {});
    return turn;
  }

  private async read(): Promise<RowRecord[]> {
    if (!this.hasSaved) return [...this.unsaved].flat();
    const db = await ApplicationDB.db;
    const { resultId } = this.place;
    type Packet = { rows: RowRecord[] };
    const packets = await db.getAllFromIndex<Packet>(this.store, "resultIndex", resultId);
    return packets.flatMap(({ rows }) => rows);
  }

  /** Nobody waits for the storage: it does one thing after the other by itself. */
  private async write(rows: RowRecord[], replace: boolean): Promise<void> {
    const { resultId, tabId } = this.place;
    const db = await ApplicationDB.db;
    if (replace) {
      this.unsaved.clear();
      this.hasSaved = false;
      void db.deleteFromIndex(this.store, "resultIndex", [resultId]);
    }
    this.unsaved.add(rows);
    const saved = () => {
      // A later page may have taken its place.
      if (this.unsaved.delete(rows)) this.hasSaved = true;
    };
    db.add(this.store, { tabId, resultId, rows }).then(saved, this.onLoss);
  }
}
