import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { BackupMode } from "../../../../../protocol/backup-records";
import { sameName } from "../../engines/ostra/types/names";
import { pathWithin, writeWhole } from "../../files";
import type { Operation } from "../history";
import type { BackupHome } from "../home";
import type { SchemaRow } from "./snapshot";
import type { StoredFile, StoredPart } from "./stored-files";

/** What a backup's folder says of itself. It is written last: a folder without it is no backup. */
export interface Manifest {
  mode: BackupMode;
  /** The job's tables, in words. */
  scope: string;
  /** Only some tables, without the server's own file. */
  partial: boolean;
  /** Tables can be restored to where they do not exist. */
  withDefinitions: boolean;
  version: string;
  startedAt: number;
  endedAt: number;
  schemas: SchemaRow[];
  files: StoredFile[];
  warnings: string[];
}

export const manifestName = "backup.json";

export function readManifest(folder: string, name = manifestName): Manifest {
  const file = join(folder, name);
  if (!existsSync(file)) throw new Error(`The backup in "${folder}" is no longer there.`);
  const manifest = JSON.parse(readFileSync(file, "utf8")) as Manifest;
  for (const { name, stored } of manifest.files) {
    for (const path of [name, stored]) pathWithin(folder, path);
  }
  return manifest;
}

export function writeManifest(folder: string, manifest: Manifest): void {
  writeWhole(join(folder, manifestName), JSON.stringify(manifest, undefined, 2));
}

/** The file of a schema, whose name is another one after each restore. */
export const sameFile = (files: StoredFile[], schema: string | undefined) =>
  files.find((one) => one.schema === schema) ??
  files.find((one) => sameName(one.schema ?? "", schema ?? ""));

/** A backup with all that it builds upon, the full one first. */
export function chainOf(home: BackupHome, backup: Operation): Operation[] {
  const all = home.history.list();
  const chain = [backup];
  while (chain[0].subject) {
    const base = all.find(({ id }) => id === chain[0].subject);
    if (!base) throw new Error("A backup that this one builds upon is no longer there.");
    chain.unshift(base);
  }
  return chain;
}

/** The parts of each of the last backup's files, oldest first. */
export function partsOf(home: BackupHome, chain: Operation[]): Map<StoredFile, StoredPart[]> {
  const folders = chain.map((one) => home.folderOf(one));
  const manifests = folders.map((folder) => readManifest(folder));
  const parts = new Map<StoredFile, StoredPart[]>();
  for (const file of manifests.at(-1)!.files) {
    const all = manifests.flatMap(({ files }, index) => {
      const same = sameFile(files, file.schema);
      return same ? [{ path: join(folders[index], same.stored), file: same }] : [];
    });
    const first = all.findLastIndex((one) => one.file.form !== "changed");
    parts.set(file, all.slice(first));
  }
  return parts;
}
