/** Bytes of a column. Documents and statements hold them as base64. */
export class Bytes {
  constructor(readonly base64: string) {}

  toJSON(): string {
    return this.base64;
  }
}

/** The day of a moment, which the server tells by the zone of its session. */
export class Day {
  constructor(readonly moment: string) {}

  toJSON(): string {
    return this.moment;
  }
}
