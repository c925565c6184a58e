import { ApplicationDB, ResultStoreName } from "../../app";
import { type End, nextTask } from "../../base";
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

interface StoredRowsEvents {
  /** Resolves when the view can take other rows in place of its own. */
  beforeReplace?(): Promise<void> | undefined;
  /** The storage is full, for example. */
  onLoss(): void;
}

/** Where the packets are. Others in their place begin anew, whatever becomes of the former ones. */
interface KeptPackets {
  /** How many the storage has, or is about to take. */
  stored: number;
  /** Those that the storage has refused, and all behind them. */
  refused: RowRecord[][];
}

/** How long the page may be kept from drawing, in milliseconds. */
const longestWork = 8;

/**
 * The rows of a result as they came, in the browser's storage. Packets and views take turns, so that
 * a view misses no row and gets none twice.
 */
export class StoredRows {
  private readonly turns: Array<() => Promise<void>> = [];
  private isWorking = false;
  private lastPause = 0;
  private view?: RowsView;
  private unshown: RowRecord[][] = [];
  /**
   * The packets of the first second, until a view has them: it comes while many are on their way into
   * the storage, and would wait for them all.
   */
  private first?: RowRecord[][];
  private kept: KeptPackets = { stored: 0, refused: [] };
  private readonly store: ResultStoreName;

  constructor(
    private readonly place: StoredPlace,
    private readonly events: StoredRowsEvents,
  ) {
    this.store = place.store ?? ResultStoreName.Document;
    this.first = [];
    setTimeout(() => {
      this.first = undefined;
    }, 1000);
  }

  /** The view still gets rows that came before it. */
  private get isShowing(): boolean {
    return this.unshown.length > 0;
  }

  add(rows: RowRecord[]): void {
    void this.inTurn(async () => {
      await this.write(rows, false);
      if (this.isShowing) this.unshown.push(rows);
      else this.view?.(rows, false);
    });
  }

  /** Puts others in place of all rows, and tells before the view gets them. */
  replace(packets: readonly RowRecord[][], arrived: () => void): void {
    void this.inTurn(async () => {
      for (const [index, rows] of packets.entries()) {
        await this.write(rows, index === 0);
        await this.pause();
      }
      await this.events.beforeReplace?.();
      arrived();
      this.show(packets, Number.POSITIVE_INFINITY);
    });
  }

  /**
   * First the view gets the rows that have come, then those still to come. It begins with at least so
   * many at once.
   */
  attach(view: RowsView, atOnce = 0): End {
    let isAttached = true;
    const begin = async () => {
      const packets = await this.read();
      if (!isAttached) return;
      this.view = view;
      this.first = undefined;
      this.show(packets, atOnce);
    };
    // Ahead of all packets that wait: who looks on shall see something.
    void this.inTurn(begin, true);
    return () => {
      isAttached = false;
      if (this.view !== view) return;
      this.view = undefined;
      this.unshown = [];
    };
  }

  /** For rows that the view is to show in place of its own, when nobody types into these. */
  showAgain(show: () => unknown): Promise<void> {
    return this.inTurn(async () => {
      await this.events.beforeReplace?.();
      show();
    });
  }

  packets(most?: number): Promise<RowRecord[][]> {
    return this.inTurn(() => this.read(most));
  }

  remove(): Promise<void> {
    const { resultId } = this.place;
    this.first = undefined;
    this.kept.refused = [];
    return this.inTurn(async () => {
      if (this.kept.stored === 0) return;
      // Statements run on a full disk, too. What stays behind goes with the page.
      await ApplicationDB.removeDataByResultIds(this.store, [resultId]).catch(() => {});
    });
  }

  private show(packets: readonly RowRecord[][], atOnce: number): void {
    const rows: RowRecord[] = [];
    let count = 0;
    while (count < packets.length && (count === 0 || rows.length < atOnce)) {
      for (const row of packets[count]) rows.push(row);
      count++;
    }
    this.unshown = packets.slice(count);
    this.view?.(rows, true);
    if (this.isShowing) void this.inTurn(this.showNext, true);
  }

  private readonly showNext = async (): Promise<void> => {
    const rows = this.unshown.shift();
    if (!rows) return;
    this.view?.(rows, false);
    if (this.isShowing) void this.inTurn(this.showNext, true);
  };

  private inTurn<Result>(work: () => Promise<Result>, isNext = false): Promise<Result> {
    const { promise, reject, resolve } = Promise.withResolvers<Result>();
    const turn = () => work().then(resolve, reject);
    if (isNext) this.turns.unshift(turn);
    else this.turns.push(turn);
    if (!this.isWorking) void this.work();
    return promise;
  }

  private async work(): Promise<void> {
    this.isWorking = true;
    for (let turn = this.turns.shift(); turn; turn = this.turns.shift()) {
      await turn();
      await this.pause();
    }
    this.isWorking = false;
  }

  private async pause(): Promise<void> {
    if (performance.now() - this.lastPause < longestWork) return;
    await nextTask();
    this.lastPause = performance.now();
  }

  private async read(most?: number): Promise<RowRecord[][]> {
    if (this.first) return this.first.slice(0, most);
    const { refused, stored } = this.kept;
    if (stored === 0) return refused.slice(0, most);
    const db = await ApplicationDB.db;
    const { resultId } = this.place;
    type Packet = { rows: RowRecord[] };
    const packets = await db.getAllFromIndex<Packet>(this.store, "resultIndex", resultId, most);
    return [...packets.map(({ rows }) => rows), ...refused].slice(0, most);
  }

  /** Nobody waits for the storage: it does one thing after the other by itself. */
  private async write(rows: RowRecord[], replace: boolean): Promise<void> {
    const { resultId, tabId } = this.place;
    if (replace) {
      this.kept = { stored: 0, refused: [] };
      if (this.first) this.first = [];
    }
    this.first?.push(rows);
    const { kept } = this;
    if (kept.refused.length > 0) {
      kept.refused.push(rows);
      return;
    }
    const refuse = () => {
      kept.refused.push(rows);
      this.events.onLoss();
    };
    try {
      const db = await ApplicationDB.db;
      if (replace) db.deleteFromIndex(this.store, "resultIndex", [resultId]).catch(() => {});
      kept.stored++;
      db.add(this.store, { tabId, resultId, rows }).catch(() => {
        kept.stored--;
        refuse();
      });
    } catch {
      refuse();
    }
  }
}
