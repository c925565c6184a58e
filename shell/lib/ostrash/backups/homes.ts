import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { writeWhole } from "../files";

/** A home whose schedules this client looks after. */
export interface KnownHome {
  path: string;
  /** The server whose backups it has: the latest home that was set up for one counts. */
  datadir: string;
  /** Who has the backup account's password. */
  userId: number;
}

/** The backup homes that were set up with this client. */
export class KnownHomes {
  private readonly file: string;

  constructor(folder: string) {
    this.file = join(folder, "backup-homes.json");
  }

  list(): KnownHome[] {
    return existsSync(this.file) ? JSON.parse(readFileSync(this.file, "utf8")) : [];
  }

  add(home: KnownHome): void {
    const others = this.list().filter(({ datadir }) => datadir !== home.datadir);
    writeWhole(this.file, JSON.stringify([...others, home], undefined, 2));
  }
}
