import { randomBytes } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { MigrationProject } from "../../../../protocol/migration-records";
import { writeWhole } from "../files";

/** A migration as its folder tells of it. */
export interface StoredProject {
  id: string;
  /** The name of the source's connection. */
  name: string;
  /** The source as "user@host:port". */
  address: string;
  /** The user whose project it is. */
  owner: number;
  openedAt: number;
  /** Set when its window was closed after the work had finished: the next one begins anew. */
  isDone?: boolean;
}

/** All projects on disk, each in a folder of its own that only its user can read. */
export class Projects {
  private readonly folder: string;

  constructor(configurationFolder: string) {
    this.folder = join(configurationFolder, "plugin_data", "gui_plugin", "migration");
  }

  /** Of all users. */
  folders(): string[] {
    return this.names().map((name) => join(this.folder, name));
  }

  /** Those of a user, the last opened first. */
  list(owner: number): StoredProject[] {
    return this.names()
      .flatMap((name) => this.read(name) ?? [])
      .filter((project) => project.owner === owner)
      .sort((one, other) => other.openedAt - one.openedAt);
  }

  find(owner: number, id: string): StoredProject {
    const found = this.list(owner).find((one) => one.id === id);
    if (!found) throw new Error(`There is no migration project "${id}".`);
    return found;
  }

  create(owner: number, name: string, address: string): StoredProject {
    const now = new Date();
    const time = now.toISOString().slice(0, 19).replace("T", "_").replaceAll(":", "-");
    const id = `${time}_${randomBytes(3).toString("hex")}`;
    mkdirSync(join(this.folder, id), { recursive: true, mode: 0o700 });
    const project = { id, name, address, owner, openedAt: now.getTime() };
    this.save(project);
    return project;
  }

  save(project: StoredProject): void {
    writeWhole(join(this.folderOf(project), "project.json"), JSON.stringify(project, undefined, 2));
  }

  folderOf({ id }: Pick<StoredProject, "id">): string {
    return join(this.folder, id);
  }

  private names(): string[] {
    return existsSync(this.folder) ? readdirSync(this.folder) : [];
  }

  /** Undefined for what is no project, and for one that a crash has left half made. */
  private read(name: string): StoredProject | undefined {
    try {
      const text = readFileSync(join(this.folder, name, "project.json"), "utf8");
      return { ...(JSON.parse(text) as StoredProject), id: name };
    } catch {
      return undefined;
    }
  }
}

/** The page learns host and port, never the account. */
export const describeProject = (project: StoredProject): MigrationProject => {
  const { address, id, isDone, name } = project;
  const source = address.slice(address.lastIndexOf("@") + 1);
  return { id, name, source, ...(isDone && { isDone }) };
};

export const noProject: MigrationProject = { id: "", name: "", source: "" };
