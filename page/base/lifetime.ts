export type End = () => void;

/** Ends in one call what was begun in many places, the latest first. */
export class Lifetime {
  private readonly ends: End[] = [];

  own(...ends: End[]): void {
    this.ends.push(...ends);
  }

  end(): void {
    for (const end of this.ends.splice(0).reverse()) end();
  }
}
