import type { End } from "../../base";

/** What has changed in a tree of entries, so that trees on the screen redraw only that. */
export interface DataModelChange<Entry> {
  /** "clear" with an entry: all its children have gone at once; without: everything has. */
  action: "add" | "update" | "remove" | "clear";
  /** A removed entry still names its parent. */
  entry?: Entry;
}

export type ChangeSubscriber<Entry> = (changes: ReadonlyArray<DataModelChange<Entry>>) => void;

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
}
