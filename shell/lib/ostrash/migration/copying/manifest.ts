import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { SchemaRow } from "../../backups/program/snapshot";
import { writeWhole } from "../../files";

/** What a dump holds. Its file comes last: without it a dump is not complete. */
export interface DumpManifest {
  schemas: DumpedSchema[];
  /** Schemas and objects of the source that were left out, for the rights to them. */
  leftOut: { schema: string; object: string }[];
  /** How the files of the source were when they were copied, by schema. */
  prints: Record<string, string>;
}

export interface DumpedSchema extends SchemaRow {
  /** The number of rows by table. */
  rows: Record<string, number>;
}

const manifestFile = "manifest.json";

export const writeManifest = (dump: string, manifest: DumpManifest) =>
  writeWhole(join(dump, manifestFile), JSON.stringify(manifest));

export const readManifest = (dump: string): DumpManifest =>
  JSON.parse(readFileSync(join(dump, manifestFile), "utf8"));

/** How much of something there is, in words: "1 table", "2 tables". */
export const counted = (count: number, what: string) =>
  `${count.toLocaleString("en")} ${what}${count === 1 ? "" : "s"}`;
