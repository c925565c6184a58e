import type { End } from "../../base";

/** What has changed in a tree of entries, so that trees on the screen redraw only that. */
export interface DataModelChange<Entry> {
  /** "clear" with an entry: all its children have gone at once; without: everything has. */
  action: "add" | "update" | "remove" | "clear";
  /** A removed entry still names its parent. */
  entry?: Entry;
}

export type ChangeSubscriber<Entry> = (changes: ReadonlyArray<DataModelChange<Entry>>) => void;

const announcementPause = 1000;

/** The base of all models of trees. */
export class DataModel<Entry> {
  readonly subscribers = new Set<ChangeSubscriber<Entry>>();

  subscribe(subscriber: ChangeSubscriber<Entry>): End {
    this.subscribers.add(subscriber);
    return () => this.unsubscribe(subscriber);
  }

  unsubscribe(subscriber: ChangeSubscriber<Entry>): void {
    this.subscribers.delete(subscriber);
  }

  notifySubscribers(changes: ReadonlyArray<DataModelChange<Entry>>): void {
    for (const subscriber of [...this.subscribers]) subscriber(changes);
  }

  /**
   * Takes one item after the other. What that changes is announced once a second: a thousand drawings,
   * each of a thousand entries, would take minutes.
   */
  async changeEach<Item>(
    items: readonly Item[],
    change: (item: Item, changes: Array<DataModelChange<Entry>>) => Promise<unknown>,
  ): Promise<void> {
    const changes: Array<DataModelChange<Entry>> = [];
    let announcedAt = performance.now();
    try {
      for (const item of items) {
        await change(item, changes);
        if (performance.now() - announcedAt < announcementPause) continue;
        this.notifySubscribers(changes.splice(0));
        announcedAt = performance.now();
      }
    } finally {
      this.notifySubscribers(changes);
    }
  }
}
