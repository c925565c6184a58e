/** Bytes of a column. Documents and statements hold them as base64. */
export class Bytes {
  constructor(readonly base64: string) {}

  toJSON(): string {
    return this.base64;
  }
}
