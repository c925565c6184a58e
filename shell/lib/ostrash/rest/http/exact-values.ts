/** JSON that is written as it stands, so that no digit of a number is lost. */
export class RawJson {
  constructor(readonly text: string) {}
}

/** Bytes of a column. Documents and statements hold them as base64. */
export class Bytes {
  constructor(readonly base64: string) {}
}
