import {
  closeSync,
  createReadStream,
  createWriteStream,
  existsSync,
  mkdirSync,
  openSync,
  readdirSync,
  readSync,
  renameSync,
  rmdirSync,
  rmSync,
  type Stats,
  statSync,
  writeFileSync,
} from "node:fs";
import { basename, dirname, join, sep } from "node:path";
import { Transform } from "node:stream";
import { pipeline } from "node:stream/promises";
import { notFound, ServiceError } from "./refusals";
import { sampleObjects } from "./sample-accounts";

export interface BucketObject {
  /** The whole name: folders, then the file. An empty folder is an object that ends with "/". */
  name: string;
  size: number;
  time_modified: string;
}

/** Beside the first server, for all of them. No backup has the files, so no restore may take them away. */
const placeOf = (firstServer: string) => `${firstServer}-buckets`;

/** Earlier versions had them in the server's own folder. */
export function takeOutBuckets(firstServer: string): void {
  const former = join(firstServer, "buckets");
  const place = placeOf(firstServer);
  if (existsSync(former) && !existsSync(place)) renameSync(former, place);
}

/** Object storage on this machine: a folder for each bucket, in which users may put files as well. */
export class Buckets {
  private readonly place: string;

  /** Takes any server's folder. */
  constructor(dataFolder: string) {
    this.place = placeOf(dataFolder.replace(/-127\.[\d.]+$/, ""));
  }

  open(namespace: string, name: string): Bucket {
    const folder = join(this.place, checkPart(namespace), checkPart(name));
    if (!existsSync(folder)) fill(folder, sampleObjects[namespace]?.[name] ?? {});
    return new Bucket(folder);
  }

  /** As `open`, for a bucket that somebody has only named. */
  find(namespace: string, name: string): Bucket {
    const folder = join(this.place, checkPart(namespace), checkPart(name));
    if (!existsSync(folder) && !sampleObjects[namespace]?.[name]) throw notFound();
    return this.open(namespace, name);
  }
}

/** Of an upload that is still under way, in milliseconds. */
const longestSilence = 3_600_000;

export class Bucket {
  constructor(private readonly folder: string) {}

  /** All objects whose names begin so, in the order of their names. */
  objects(prefix = ""): BucketObject[] {
    return this.within(
      folderOf(prefix),
      (path) => prefix.startsWith(path) || path.startsWith(prefix),
    )
      .filter(({ name }) => name.startsWith(prefix))
      .sort((one, other) => (one.name < other.name ? -1 : 1));
  }

  /** What stands directly under a prefix: objects, and one level of folders. */
  async level(prefix = ""): Promise<{ prefixes: string[]; objects: BucketObject[] }> {
    const path = folderOf(prefix);
    const prefixes: string[] = [];
    const objects: BucketObject[] = [];
    for (const [index, entry] of this.entries(path).entries()) {
      // Others want to be served while a large bucket is read.
      if (index % 500 === 499) await new Promise(setImmediate);
      const name = path + entry;
      if (!name.startsWith(prefix)) continue;
      const stats = this.stats(name);
      if (stats?.isDirectory()) prefixes.push(`${name}/`);
      else if (stats?.isFile()) objects.push(record(name, stats));
    }
    return { prefixes, objects };
  }

  /** A file in pieces, so that it never lies in memory as a whole. */
  *read(name: string): Generator<Buffer> {
    const file = openSync(this.path(name), "r");
    try {
      for (;;) {
        const piece = Buffer.allocUnsafe(65_536);
        const length = readSync(file, piece);
        if (length === 0) return;
        yield piece.subarray(0, length);
      }
    } finally {
      closeSync(file);
    }
  }

  /** Copies a file into the bucket, which has it as a whole or not at all. */
  async put(name: string, file: string, onBytes: (count: number) => void): Promise<void> {
    const { size } = statSync(file);
    let copied = 0;
    const target = this.path(name);
    for (let end = name.indexOf("/"); end > 0; end = name.indexOf("/", end + 1)) {
      const folder = name.slice(0, end);
      if (!this.stats(folder)?.isFile()) continue;
      throw new Error(`"${folder}" is an object in this bucket, and no folder.`);
    }
    if (this.stats(name)?.isDirectory()) throw new Error(`"${name}" is a folder in this bucket.`);
    this.forgetUnfinished();
    // Beside the bucket, so that nobody finds half a file in it.
    const unfinished = `${this.folder}.${crypto.randomUUID()}.part`;
    const counting = new Transform({
      transform(chunk: Buffer, _, done) {
        copied += chunk.length;
        onBytes(chunk.length);
        done(null, chunk);
      },
    });
    try {
      await pipeline(createReadStream(file), counting, createWriteStream(unfinished));
      if (copied !== size) throw new Error("The file has changed while it was read.");
      mkdirSync(dirname(target), { recursive: true });
      renameSync(unfinished, target);
    } catch (error) {
      rmSync(unfinished, { force: true });
      throw error;
    }
  }

  /** A backend that was ended leaves what it was writing. What others are writing has just changed. */
  private forgetUnfinished(): void {
    const place = dirname(this.folder);
    for (const name of readdirSync(place)) {
      if (!/\.[\da-f-]{36}\.part$/.test(name)) continue;
      const path = join(place, name);
      const { mtimeMs = Date.now() } = statSync(path, { throwIfNoEntry: false }) ?? {};
      if (Date.now() - mtimeMs > longestSilence) rmSync(path, { force: true });
    }
  }

  remove(name: string): void {
    const path = this.path(name);
    const stats = this.stats(name);
    const isThere = name.endsWith("/")
      ? stats?.isDirectory() && readdirSync(path).length === 0
      : stats?.isFile();
    if (!isThere) throw new ServiceError(404, "ObjectNotFound", "The object was not found.");
    if (name.endsWith("/")) rmdirSync(path);
    else rmSync(path);
    this.forgetEmptyFolders(dirname(path));
  }

  removeAll(prefix: string): void {
    for (const { name } of this.objects(prefix)) this.remove(name);
  }

  /** A folder is there only as long as something is in it. To look first would take long in a large one. */
  private forgetEmptyFolders(folder: string): void {
    if (folder === this.folder) return;
    try {
      rmdirSync(folder);
    } catch {
      return;
    }
    this.forgetEmptyFolders(dirname(folder));
  }

  private within(path: string, isAsked: (path: string) => boolean): BucketObject[] {
    return this.entries(path).flatMap((entry) => {
      const name = path + entry;
      const stats = this.stats(name);
      if (stats?.isFile()) return [record(name, stats)];
      if (!stats?.isDirectory() || !isAsked(`${name}/`)) return [];
      const objects = this.within(`${name}/`, isAsked);
      const isEmpty = objects.length === 0 && this.entries(`${name}/`).length === 0;
      return isEmpty ? [record(`${name}/`, stats)] : objects;
    });
  }

  private entries(path: string) {
    const folder = path ? this.path(path) : this.folder;
    if (!statSync(folder, { throwIfNoEntry: false })?.isDirectory()) return [];
    return readdirSync(folder).sort();
  }

  private stats(name: string): Stats | undefined {
    return statSync(this.path(name), { throwIfNoEntry: false });
  }

  /** Names come from users: none may lead out of the bucket. */
  private path(name: string): string {
    const parts = name.replace(/\/$/, "").split("/");
    return join(this.folder, ...parts.map(checkPart));
  }
}

function checkPart(part: string): string {
  if (part === "" || part === "." || part === ".." || part.includes("\0") || part.includes(sep)) {
    throw new ServiceError(400, "InvalidObjectName", "The name has an empty or forbidden part.");
  }
  return part;
}

const folderOf = (prefix: string) => prefix.slice(0, prefix.lastIndexOf("/") + 1);

const record = (name: string, { size, mtime }: Stats): BucketObject => ({
  name,
  size: name.endsWith("/") ? 0 : size,
  time_modified: mtime.toISOString(),
});

function fill(folder: string, objects: Record<string, string>): void {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  for (const [name, text] of Object.entries(objects)) {
    const path = join(folder, name);
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, text);
  }
}

/** The name that a file gets in a bucket. */
export function objectName(prefix: string, file: string, fixExtension: boolean): string {
  const name = basename(file);
  return prefix + (fixExtension ? name.replace(/\.[^.]+$/, (end) => end.toLowerCase()) : name);
}
