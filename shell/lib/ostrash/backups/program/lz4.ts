import { Transform, type TransformCallback } from "node:stream";

/** Frames of the LZ4 format, with blocks of up to 1 MB that stand for themselves. */
const frameHead = Buffer.from([0x04, 0x22, 0x4d, 0x18, 0x60, 0x60, 0x51]);
const blockSize = 1 << 20;
const uncompressed = 0x80000000;

const hashBits = 16;
const shortestMatch = 4;
/** A block's last letters are never part of a match. */
const tail = 12;

export function lz4Compressor(): Transform {
  let waiting: Buffer[] = [];
  let size = 0;
  const table = new Int32Array(1 << hashBits);
  const blocks = (stream: Transform, all: boolean) => {
    if (size < blockSize && !all) return;
    const bytes = Buffer.concat(waiting);
    let start = 0;
    for (; start + blockSize <= bytes.length || (all && start < bytes.length); start += blockSize) {
      const block = bytes.subarray(start, start + blockSize);
      const packed = compressBlock(block, table);
      const head = Buffer.alloc(4);
      head.writeUInt32LE(packed ? packed.length : block.length + uncompressed);
      stream.push(head);
      stream.push(packed ?? block);
    }
    const rest = bytes.subarray(start);
    waiting = rest.length > 0 ? [rest] : [];
    size = rest.length;
  };
  return new Transform({
    construct(done) {
      this.push(frameHead);
      done();
    },
    transform(piece: Buffer, _, done: TransformCallback) {
      waiting.push(piece);
      size += piece.length;
      blocks(this, false);
      done();
    },
    flush(done) {
      blocks(this, true);
      this.push(Buffer.alloc(4));
      done();
    },
  });
}

/** Nothing when the block would not get smaller. */
function compressBlock(input: Buffer, table: Int32Array): Buffer | undefined {
  table.fill(-1);
  const output = Buffer.allocUnsafe(input.length);
  let written = 0;
  let anchor = 0;
  const length = (rest: number) => {
    for (; rest >= 255; rest -= 255) output[written++] = 255;
    output[written++] = rest;
  };
  /** Letters as they are, then a match unless the block ends here. */
  const sequence = (end: number, distance = 0, matched = 0): boolean => {
    const letters = end - anchor;
    // The most that the numbers around the letters can take.
    if (written + letters + letters / 255 + matched / 255 + 8 > output.length) return false;
    const extra = matched - shortestMatch;
    output[written++] = (Math.min(letters, 15) << 4) | (matched ? Math.min(extra, 15) : 0);
    if (letters >= 15) length(letters - 15);
    written += input.copy(output, written, anchor, end);
    if (!matched) return true;
    output[written++] = distance & 255;
    output[written++] = distance >> 8;
    if (extra >= 15) length(extra - 15);
    return true;
  };
  for (let at = 0; at < input.length - tail; ) {
    const four = input.readInt32LE(at);
    const slot = Math.imul(four, -1640531535) >>> (32 - hashBits);
    const known = table[slot];
    table[slot] = at;
    if (known < 0 || at - known > 65_535 || input.readInt32LE(known) !== four) {
      // Through what cannot be compressed in longer and longer steps.
      at += 1 + ((at - anchor) >> 6);
      continue;
    }
    let end = at + shortestMatch;
    while (end < input.length - 5 && input[end] === input[known + end - at]) end++;
    if (!sequence(at, at - known, end - at)) return undefined;
    anchor = end;
    at = end;
  }
  return sequence(input.length) ? output.subarray(0, written) : undefined;
}

export function lz4Decompressor(): Transform {
  let waiting: Buffer = Buffer.alloc(0);
  let started = false;
  return new Transform({
    transform(piece: Buffer, _, done: TransformCallback) {
      try {
        waiting = waiting.length > 0 ? Buffer.concat([waiting, piece]) : piece;
        if (!started) {
          if (waiting.length < frameHead.length) return done();
          if (!waiting.subarray(0, frameHead.length).equals(frameHead)) throw damaged();
          waiting = waiting.subarray(frameHead.length);
          started = true;
        }
        while (waiting.length >= 4) {
          const head = waiting.readUInt32LE();
          const size = head % uncompressed;
          if (waiting.length < 4 + size) break;
          const block = waiting.subarray(4, 4 + size);
          if (size > 0) this.push(head >= uncompressed ? Buffer.from(block) : expandBlock(block));
          waiting = waiting.subarray(4 + size);
        }
        done();
      } catch (error) {
        done(error as Error);
      }
    },
    flush: (done) => done(waiting.length > 0 ? damaged() : null),
  });
}

function expandBlock(input: Buffer): Buffer {
  const output = Buffer.allocUnsafe(blockSize);
  let read = 0;
  let written = 0;
  while (read < input.length) {
    const token = input[read++];
    let letters = token >> 4;
    if (letters === 15) {
      letters += longLength(input, read);
      read += bytesOf(letters);
    }
    if (read + letters > input.length || written + letters > blockSize) throw damaged();
    written += input.copy(output, written, read, read + letters);
    read += letters;
    if (read >= input.length) break;
    const distance = input[read] | (input[read + 1] << 8);
    read += 2;
    let matched = token & 15;
    if (matched === 15) {
      matched += longLength(input, read);
      read += bytesOf(matched);
    }
    const end = written + matched + shortestMatch;
    if (distance === 0 || distance > written || !(end <= blockSize)) throw damaged();
    // A match may reach into what it writes itself.
    for (; written < end; written++) output[written] = output[written - distance];
  }
  return output.subarray(0, written);
}

/** What follows the 15 that a token can say: bytes that are added up, and the first below 255 ends them. */
function longLength(input: Buffer, start: number): number {
  let at = start;
  while (input[at] === 255) at++;
  return (at - start) * 255 + input[at];
}

const bytesOf = (length: number) => Math.floor((length - 15) / 255) + 1;

const damaged = () => new Error("The compressed data is damaged.");
