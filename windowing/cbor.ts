/**
 * The binary form in which the browser speaks over its pipe: CBOR with every list and map wrapped in
 * an envelope that tells its length. Twice as fast as the JSON form, and bodies travel as raw bytes.
 */
export function encode(value: unknown): Buffer[] {
  return new Writer().write(value).parts();
}

/** Reads one message. Bytes inside it are views into the given buffer, not copies. */
export function decode(message: Buffer): unknown {
  return new Reader(message).read();
}

/** Cuts a stream of chunks into messages. */
export function messageReader(onMessage: (message: Buffer) => void): (chunk: Buffer) => void {
  let chunks: Buffer[] = [];
  let length = 0;
  let needed = envelopeHead;
  return (chunk) => {
    chunks.push(chunk);
    length += chunk.length;
    // Chunks are joined only once a message is complete: a long one arrives in thousands of them.
    while (length >= needed) {
      const all = chunks.length === 1 ? chunks[0] : Buffer.concat(chunks, length);
      chunks = [all];
      if (all.readUInt16BE(0) !== envelopeTag || all[2] !== envelopeLength) {
        throw new Error("The browser sent something that is no message.");
      }
      needed = envelopeHead + all.readUInt32BE(3);
      if (length < needed) return;
      const message = all.subarray(0, needed);
      const rest = all.subarray(needed);
      chunks = rest.length ? [rest] : [];
      length = rest.length;
      needed = envelopeHead;
      onMessage(message);
    }
  };
}

const envelopeTag = 0xd818;
const envelopeLength = 0x5a;
const envelopeHead = 7;
const binaryTag = 0xd6;
const openList = 0x9f;
const openMap = 0xbf;
const end = 0xff;

class Writer {
  private buffer = Buffer.allocUnsafe(1024);
  private used = 0;
  /** Long bodies are handed on as they are, between two stretches of the buffer. */
  private readonly inserts: { at: number; bytes: Uint8Array }[] = [];
  private inserted = 0;

  write(value: unknown): this {
    if (value === null || value === undefined) this.byte(0xf6);
    else if (value === true) this.byte(0xf5);
    else if (value === false) this.byte(0xf4);
    else if (typeof value === "string") this.text(value);
    else if (typeof value === "number") this.number(value);
    else if (value instanceof Uint8Array) this.bytes(value);
    else if (Array.isArray(value)) {
      this.envelope(openList, () => {
        for (const item of value) this.write(item);
      });
    } else {
      this.envelope(openMap, () => {
        for (const [key, item] of Object.entries(value as object)) {
          if (item === undefined) continue;
          this.text(key);
          this.write(item);
        }
      });
    }
    return this;
  }

  parts(): Buffer[] {
    const parts: Buffer[] = [];
    let from = 0;
    for (const { at, bytes } of this.inserts) {
      parts.push(this.buffer.subarray(from, at));
      parts.push(Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength));
      from = at;
    }
    parts.push(this.buffer.subarray(from, this.used));
    return parts;
  }

  private envelope(open: number, content: () => void): void {
    this.room(envelopeHead + 1);
    this.used = this.buffer.writeUInt16BE(envelopeTag, this.used);
    this.used = this.buffer.writeUInt8(envelopeLength, this.used);
    const lengthAt = this.used;
    this.used += 4;
    const start = this.used + this.inserted;
    this.byte(open);
    content();
    this.byte(end);
    this.buffer.writeUInt32BE(this.used + this.inserted - start, lengthAt);
  }

  private text(text: string): void {
    const length = Buffer.byteLength(text);
    this.head(3, length);
    this.room(length);
    this.used += this.buffer.write(text, this.used);
  }

  private number(value: number): void {
    if (Number.isInteger(value) && Math.abs(value) < 2 ** 31) {
      if (value >= 0) this.head(0, value);
      else this.head(1, -1 - value);
      return;
    }
    this.room(9);
    this.used = this.buffer.writeUInt8(0xfb, this.used);
    this.used = this.buffer.writeDoubleBE(value, this.used);
  }

  private bytes(bytes: Uint8Array): void {
    this.byte(binaryTag);
    this.head(2, bytes.length);
    this.inserts.push({ at: this.used, bytes });
    this.inserted += bytes.length;
  }

  private head(major: number, value: number): void {
    this.room(5);
    if (value < 24) this.buffer[this.used++] = (major << 5) | value;
    else if (value < 2 ** 8) {
      this.buffer[this.used++] = (major << 5) | 24;
      this.buffer[this.used++] = value;
    } else if (value < 2 ** 16) {
      this.buffer[this.used++] = (major << 5) | 25;
      this.used = this.buffer.writeUInt16BE(value, this.used);
    } else {
      this.buffer[this.used++] = (major << 5) | 26;
      this.used = this.buffer.writeUInt32BE(value, this.used);
    }
  }

  private byte(value: number): void {
    this.room(1);
    this.buffer[this.used++] = value;
  }

  private room(length: number): void {
    if (this.used + length <= this.buffer.length) return;
    const larger = Buffer.allocUnsafe(Math.max(this.buffer.length * 2, this.used + length + 64));
    this.buffer.copy(larger, 0, 0, this.used);
    this.buffer = larger;
  }
}

class Reader {
  private at = 0;

  constructor(private readonly buffer: Buffer) {}

  read(): unknown {
    const first = this.buffer[this.at++];
    const major = first >> 5;
    const short = first & 31;
    switch (major) {
      case 0:
        return this.length(short);
      case 1:
        return -1 - this.length(short);
      // The browser sends every text that is not plain ASCII in its own two-byte form.
      case 2:
        return this.take(this.length(short)).toString("utf16le");
      case 3:
        return this.take(this.length(short)).toString("utf8");
      case 4: {
        const list: unknown[] = [];
        while (this.buffer[this.at] !== end) list.push(this.read());
        this.at++;
        return list;
      }
      case 5: {
        const map: Record<string, unknown> = {};
        while (this.buffer[this.at] !== end) {
          const key = this.read() as string;
          map[key] = this.read();
        }
        this.at++;
        return map;
      }
      case 6:
        return this.tagged(first);
      default:
        return this.simple(short);
    }
  }

  private tagged(first: number): unknown {
    if (first === binaryTag) return this.take(this.length(this.buffer[this.at++] & 31));
    if (((first << 8) | this.buffer[this.at]) !== envelopeTag) throw this.unknown(first);
    this.at += envelopeHead - 1;
    return this.read();
  }

  private simple(short: number): unknown {
    if (short === 20) return false;
    if (short === 21) return true;
    if (short === 22) return null;
    if (short !== 27) throw this.unknown(0xe0 | short);
    this.at += 8;
    return this.buffer.readDoubleBE(this.at - 8);
  }

  private length(short: number): number {
    if (short < 24) return short;
    const size = 2 ** (short - 24);
    this.at += size;
    if (size === 8) return Number(this.buffer.readBigUInt64BE(this.at - 8));
    return this.buffer.readUIntBE(this.at - size, size);
  }

  private take(length: number): Buffer {
    this.at += length;
    if (this.at > this.buffer.length) throw new Error("The browser's message ends too early.");
    return this.buffer.subarray(this.at - length, this.at);
  }

  private unknown(byte: number): Error {
    return new Error(`The browser's message holds an unknown sign (${byte}) at ${this.at}.`);
  }
}
