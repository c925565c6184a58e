/** A list that knows its last element. */
export class Stack<T> extends Array<T> {
  // Results of map, filter and the like are plain lists.
  static override get [Symbol.species](): ArrayConstructor {
    return Array;
  }

  get empty(): boolean {
    return this.length === 0;
  }

  get top(): T | undefined {
    return this.at(-1);
  }
}
