import { type Origin, type ResultOwner, ResultSet } from "./result-set";

/** The results of one block. */
export class Results implements ResultOwner {
  sets: ResultSet[] = [];
  /** The component that shows them, while there is one. */
  onChange?: () => void;

  constructor(readonly tabId: string) {}

  add(origin: Origin): ResultSet {
    const set = new ResultSet(origin, this);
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
