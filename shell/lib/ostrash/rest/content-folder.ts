import { existsSync, readdirSync, readFileSync, statSync } from "node:fs";
import { join, relative } from "node:path";
import { isRecord } from "../arguments";
import { realPlace } from "../files";
import { clientFolder } from "../store/store";
import { wildcard } from "./wildcards";

export interface ContentFile {
  /** Below the content set, beginning with "/". */
  path: string;
  file: string;
  size: number;
}

/** All files below a folder but hidden and ignored ones. Links could lead anywhere, so none is followed. */
export function contentFiles(folder: string, ignoreList = ""): ContentFile[] {
  const isIgnored = ignoring(ignoreList);
  // The folder of a user has the client's own in it.
  const own = `/${relative(realPlace(folder), realPlace(clientFolder()))}`;
  const below = (path: string): ContentFile[] =>
    readdirSync(join(folder, path), { withFileTypes: true })
      .toSorted((one, other) => (one.name < other.name ? -1 : 1))
      .flatMap((entry) => {
        if (entry.name.startsWith(".")) return [];
        const inner = `${path}/${entry.name}`;
        if (inner === own || isIgnored(entry.isDirectory() ? `${inner}/` : inner)) return [];
        if (entry.isDirectory()) return below(inner);
        const file = join(folder, inner);
        return entry.isFile() ? [{ path: inner, file, size: statSync(file).size }] : [];
      });
  return below("");
}

/** Patterns with * and ?. A name is meant wherever it is, a path from the folder on. */
function ignoring(list: string): (path: string) => boolean {
  const patterns = list
    .split(",")
    .map((pattern) => pattern.trim().replace(/^\.\//, "/"))
    .filter((pattern) => pattern !== "")
    .map((pattern) => {
      if (/^[/*]/.test(pattern)) return wildcard(pattern);
      return wildcard(/\/./.test(pattern) ? `/${pattern}` : `*/${pattern}`);
    });
  return (path) => patterns.some((one) => one.test(path) || one.test(path.replace(/\/$/, "")));
}

/** In this file a folder tells of the scripts in it. */
const scriptFile = "kalo-scripts.json";

/** What a folder says of its scripts, or nothing when it has none. */
export function scriptDefinitions(folder: string): Record<string, unknown> | undefined {
  const file = join(folder, scriptFile);
  if (!existsSync(file)) return undefined;
  try {
    const definitions: unknown = JSON.parse(readFileSync(file, "utf8"));
    if (isRecord(definitions)) return definitions;
    return { errors: [{ message: `${scriptFile} must hold a record.` }] };
  } catch (error) {
    return { errors: [{ message: `${scriptFile} is no JSON text: ${(error as Error).message}` }] };
  }
}
