import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { writeWhole } from "../files";

/** A home whose schedules this client looks after. */
export interface KnownHome {
  path: string;
  /** The server whose backups it has: the latest home that was set up for one counts. */
  datadir: string;
  uuid: string;
  /** Who has the backup account's password. */
  userId: number;
}

/** The backup homes that were set up with this client. */
export class KnownHomes {
  readonly file: string;

  constructor(folder: string) {
    this.file = join(folder, "backup-homes.json");
  }

  list(): KnownHome[] {
    return existsSync(this.file) ? JSON.parse(readFileSync(this.file, "utf8")) : [];
  }

  add(home: KnownHome): void {
    const others = this.readable().filter((one) => !isSameServer(one, home));
    writeWhole(this.file, JSON.stringify([...others, home], undefined, 2));
  }

  /** Enters a home that is in use when the list has none for its server, or cannot be read any more. */
  keep(home: KnownHome): void {
    if (!this.readable().some((one) => isSameServer(one, home))) this.add(home);
  }

  /** Undefined for a home that was not set up here, or when the list cannot be read any more. */
  find(path: string): KnownHome | undefined {
    return this.readable().find((one) => one.path === path);
  }

  /** None when the list cannot be read any more. */
  readable(): KnownHome[] {
    try {
      return this.list();
    } catch {
      return [];
    }
  }
}

const isSameServer = (one: KnownHome, other: KnownHome) =>
  one.datadir === other.datadir || one.uuid === other.uuid;
