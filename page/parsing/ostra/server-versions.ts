import { restKeywords } from "./generated/keywords";
import serverKeywordsByVersion from "./server-keywords";

/** The versions of the dialect that have a keyword list of their own. */
export enum ServerVersion {
  Unknown = "Unknown",
  Ostra80 = "Ostra80",
  Ostra84 = "Ostra84",
  Ostra93 = "Ostra93",
  Ostra94 = "Ostra94",
  Ostra95 = "Ostra95",
}

/** The dialect of a server by its version number: 80032 (or short: 8, 804) is 8.0.32. */
export function versionFromNumber(version: number): ServerVersion {
  const full = version < 100 ? version * 10000 : version < 10000 ? version * 100 : version;
  const minor = Math.floor(full / 100) % 100;
  switch (Math.floor(full / 10000)) {
    case 8:
      return minor >= 1 && minor <= 4 ? ServerVersion.Ostra84 : ServerVersion.Ostra80;
    case 9:
      if (minor === 4) return ServerVersion.Ostra94;
      return minor === 5 ? ServerVersion.Ostra95 : ServerVersion.Ostra93;
    default:
      return ServerVersion.Unknown;
  }
}

// No keyword list of the server names those of the statements on REST services.
const columns = [
  [ServerVersion.Ostra80, "8.0", []],
  [ServerVersion.Ostra84, "8.4", []],
  [ServerVersion.Ostra93, "9.3", restKeywords],
  [ServerVersion.Ostra94, "9.4", restKeywords],
  [ServerVersion.Ostra95, "9.5", restKeywords],
] as const;

const keywordSets = new Map<ServerVersion, Set<string>>();
const reservedWordSets = new Map<ServerVersion, Set<string>>();
for (const [version, column, more] of columns) {
  const words = serverKeywordsByVersion.filter((row) => row[column] !== "");
  const reserved = words.filter((row) => row[column].endsWith("(R)"));
  keywordSets.set(version, new Set([...words.map((row) => row.Name), ...more]));
  reservedWordSets.set(version, new Set(reserved.map((row) => row.Name)));
}

export function isKeyword(text: string, version: ServerVersion): boolean {
  return keywordSets.get(version)?.has(text.toUpperCase()) ?? false;
}

/** Whether the word must be quoted to serve as a name. */
export function isReservedKeyword(text: string, version: ServerVersion): boolean {
  return reservedWordSets.get(version)?.has(text.toUpperCase()) ?? false;
}
