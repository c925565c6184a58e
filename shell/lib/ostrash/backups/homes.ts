import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { writeWhole } from "../files";
import { BackupHome } from "./home";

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

  /** Takes the place of all that its server had before. */
  add(home: KnownHome): void {
    this.save([...this.readable().filter((one) => !isSameServer(one, home)), home]);
  }

  /** Looks after a home beside others that its server has. */
  addAnother(home: KnownHome): void {
    this.save([...this.readable().filter(({ path }) => path !== home.path), home]);
  }

  /**
   * Enters a home that is in use when the list has none for its server, or cannot be read any more. One that
   * is away does not count: client and backups may have moved to another computer.
   */
  keep(home: KnownHome): void {
    const isThere = ({ path }: KnownHome) => new BackupHome(path).isThere;
    const isKnown = this.readable().some((one) => isSameServer(one, home) && isThere(one));
    if (!isKnown) this.addAnother(home);
  }

  /**
   * Where the backups of a server are made: in the given home, or in one that has taken its place. Only the
   * connection that has set that up knows of it, and the others would show schedules that never run.
   */
  current(home: BackupHome, server: ServerIdentity): BackupHome {
    const known = this.readable().filter((one) => isSameServer(one, server));
    if (known.some(({ path }) => path === home.path)) return home;
    const others = known.map(({ path }) => new BackupHome(path));
    return others.findLast((other) => other.isThere && other.belongsTo(server)) ?? home;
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

  private save(homes: KnownHome[]): void {
    writeWhole(this.file, JSON.stringify(homes, undefined, 2));
  }
}

type ServerIdentity = Pick<KnownHome, "datadir" | "uuid">;

const isSameServer = (one: ServerIdentity, other: ServerIdentity) =>
  one.datadir === other.datadir || one.uuid === other.uuid;
