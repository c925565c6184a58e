import { createHash, hash } from "node:crypto";
import { createReadStream, createWriteStream, existsSync } from "node:fs";
import { type FileHandle, open, readFile, rename, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { Readable, Transform, Writable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { type CompressionMethod, compressions } from "./compression";

/** One of the server's files within a backup. */
export interface StoredFile {
  /** Its name in the server's folder. */
  name: string;
  /** Undefined for the server's own file. */
  schema?: string;
  tables: string[];
  /** What lies in the backup's folder. */
  stored: string;
  /** The whole file, its pages that are in use, or those that an earlier backup has otherwise. */
  form: "whole" | "used" | "changed";
  method?: CompressionMethod;
  pageSize: number;
  /** Of the whole file, however it is stored. */
  size: number;
  sha256: string;
  /** Of what lies in the backup's folder. */
  storedSha256: string;
}

export interface StoreOptions {
  /** The file in the backup that this one builds upon. */
  former?: KnownPages;
  skipUnused: boolean;
  compress?: { method: CompressionMethod; level: number };
  signal: AbortSignal;
}

const sumSize = 16;
const pieceSize = 1 << 20;

/** The sums of a file's pages, as the backup in a folder has noted them. */
export interface KnownPages {
  pageSize: number;
  sums: Buffer;
}

export async function knownPages(
  folder: string,
  { name, pageSize }: StoredFile,
): Promise<KnownPages | undefined> {
  const file = sumsFile(folder, name);
  return existsSync(file) ? { pageSize, sums: await readFile(file) } : undefined;
}

export const sumsFile = (folder: string, name: string) => join(folder, `${name}.sums`);

/**
 * Takes the copy of a database file into the backup in a folder. Of a file that an earlier backup
 * has, only the pages are kept that have changed since.
 */
export async function storeFile(
  copy: string,
  folder: string,
  name: string,
  { former, skipUnused, compress, signal }: StoreOptions,
): Promise<Omit<StoredFile, "schema" | "tables">> {
  const stored = name + (compress ? compressions[compress.method].ending : "");
  const path = join(folder, stored);
  const file = await open(copy);
  try {
    const { size } = await file.stat();
    const pageSize = await pageSizeOf(file);
    const known = former?.pageSize === pageSize ? former.sums : undefined;
    const unused = skipUnused ? await unusedPages(file, pageSize) : undefined;
    const form = known ? "changed" : skipUnused ? "used" : "whole";
    const sums = Buffer.alloc((size / pageSize) * sumSize);
    const whole = createHash("sha256");
    const kept = createHash("sha256");

    async function* pieces() {
      const length = Math.max(pieceSize, pageSize);
      for (let start = 0; start < size; start += length) {
        signal.throwIfAborted();
        const piece = await readAt(file, start, Math.min(length, size - start));
        const pages: Buffer[] = [];
        for (let at = 0; at < piece.length; at += pageSize) {
          const page = (start + at) / pageSize;
          const content = piece.subarray(at, at + pageSize);
          const isUnused = unused?.has(page + 1) === true;
          if (isUnused) content.fill(0);
          const sum = hash("sha256", content, "buffer").subarray(0, sumSize);
          sum.copy(sums, page * sumSize);
          // A new file is empty wherever nothing is written.
          const isThere = known
            ? sum.equals(known.subarray(page * sumSize, (page + 1) * sumSize))
            : isUnused;
          if (form !== "whole" && !isThere) pages.push(numberOf(page), content);
        }
        whole.update(piece);
        yield form === "whole" ? piece : Buffer.concat(pages);
      }
    }

    if (form === "whole" && !compress) {
      for await (const piece of pieces()) kept.update(piece);
      await rename(copy, path);
    } else {
      const compressor = compress && compressions[compress.method].compress(compress.level);
      const summing = new Transform({
        transform(piece, _, done) {
          kept.update(piece);
          done(null, piece);
        },
      });
      const target = createWriteStream(path, { mode: 0o600 });
      const streams = [
        Readable.from(pieces()),
        ...(compressor ? [compressor] : []),
        summing,
        target,
      ];
      await pipeline(streams, { signal });
      await rm(copy);
    }
    await writeFile(sumsFile(folder, name), sums, { mode: 0o600 });
    return {
      name,
      stored,
      form,
      method: compress?.method,
      pageSize,
      size,
      sha256: whole.digest("hex"),
      storedSha256: kept.digest("hex"),
    };
  } finally {
    await file.close();
  }
}

/** A file as one of the backups has it that it is put together from. */
export interface StoredPart {
  path: string;
  file: StoredFile;
}

/** Makes a server's file again, from its oldest part and all that changed later. */
export async function rebuildFile(
  parts: StoredPart[],
  target: string,
  signal: AbortSignal,
): Promise<void> {
  const output = await open(target, "w", 0o600);
  try {
    for (const { path, file } of parts) {
      const source = createReadStream(path, { highWaterMark: pieceSize });
      const decompressor = file.method && compressions[file.method].decompress();
      const writer =
        file.form === "whole" ? wholeWriter(output) : pageWriter(output, file.pageSize);
      await pipeline([source, ...(decompressor ? [decompressor] : []), writer], { signal });
      await output.truncate(file.size);
    }
    await output.sync();
  } finally {
    await output.close();
  }
  const { file, path } = parts.at(-1)!;
  if ((await sha256Of(target, signal)) !== file.sha256) {
    throw new Error(`"${path}" is damaged, or a backup that it builds upon.`);
  }
}

export async function sha256Of(path: string, signal: AbortSignal): Promise<string> {
  const all = createHash("sha256");
  await pipeline(createReadStream(path, { highWaterMark: pieceSize }), all, { signal });
  return all.digest("hex");
}

function wholeWriter(output: FileHandle): Writable {
  let at = 0;
  return writer(async (piece) => {
    await writeAt(output, at, piece);
    at += piece.length;
  });
}

/** Takes pages, each behind its number, and writes them to their places. */
function pageWriter(output: FileHandle, pageSize: number): Writable {
  const length = 4 + pageSize;
  let rest: Buffer = Buffer.alloc(0);
  return writer(
    async (piece) => {
      rest = Buffer.concat([rest, piece]);
      let start = 0;
      for (; start + length <= rest.length; start += length) {
        const content = rest.subarray(start + 4, start + length);
        await writeAt(output, rest.readUInt32LE(start) * pageSize, content);
      }
      rest = rest.subarray(start);
    },
    () => rest.length === 0,
  );
}

function writer(write: (piece: Buffer) => Promise<void>, isComplete = () => true): Writable {
  return new Writable({
    write: (piece, _, done) => void write(piece).then(() => done(), done),
    final: (done) => done(isComplete() ? null : new Error("The stored pages are cut off.")),
  });
}

function numberOf(page: number): Buffer {
  const bytes = Buffer.alloc(4);
  bytes.writeUInt32LE(page);
  return bytes;
}

async function writeAt(output: FileHandle, at: number, bytes: Uint8Array): Promise<void> {
  for (let done = 0; done < bytes.length; ) {
    done += (await output.write(bytes, done, bytes.length - done, at + done)).bytesWritten;
  }
}

async function readAt(file: FileHandle, at: number, length: number): Promise<Buffer> {
  const bytes = Buffer.allocUnsafe(length);
  for (let done = 0; done < length; ) {
    const { bytesRead } = await file.read(bytes, done, length - done, at + done);
    if (bytesRead === 0) throw new Error("A database file is too short.");
    done += bytesRead;
  }
  return bytes;
}

/** Bytes 16 and 17 of a database file, where 1 stands for the size that two bytes cannot hold. */
async function pageSizeOf(file: FileHandle): Promise<number> {
  const size = (await readAt(file, 16, 2)).readUInt16BE();
  return size === 1 ? 65_536 : size;
}

/** The pages, from 1, that the database keeps for later: a list in pages that lead to each other. */
async function unusedPages(file: FileHandle, pageSize: number): Promise<Set<number>> {
  const unused = new Set<number>();
  let next = (await readAt(file, 32, 4)).readUInt32BE();
  while (next > 0) {
    const list = await readAt(file, (next - 1) * pageSize, pageSize);
    next = list.readUInt32BE();
    const count = list.readUInt32BE(4);
    for (let index = 0; index < count; index++) unused.add(list.readUInt32BE(8 + index * 4));
  }
  return unused;
}
