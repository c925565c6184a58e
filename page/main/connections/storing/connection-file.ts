import {
  takeSecrets,
  unusableOption,
  unusableSetting,
} from "../../../../protocol/connection-secrets";
import { type ConnectionDetails, DBType } from "../../../base";
import { sanitizeTags, type TagDefinitions } from "../tags/tag-definitions";

/** The file in which connections travel from one user to another. It never holds a secret. */
export interface ConnectionFile {
  version: 1;
  connectionTags: TagDefinitions;
  connections: ExportedConnection[];
}

export interface ExportedConnection
  extends Pick<
    ConnectionDetails,
    "dbType" | "caption" | "description" | "options" | "useSSH" | "useQUOR" | "settings" | "tags"
  > {
  /** Relative to the folder that was exported. */
  folderPath: string;
}

export const connectionFileName = "ostra-connections.json";

export function writeConnectionFile(
  connections: readonly ConnectionDetails[],
  root: string,
  connectionTags: TagDefinitions,
): string {
  const file: ConnectionFile = {
    version: 1,
    connectionTags,
    connections: connections.map((details) => ({
      dbType: details.dbType,
      caption: details.caption,
      description: details.description,
      options: takeSecrets(details.options).clean,
      folderPath: getRelativeFolderPath(details.folderPath, root),
      useSSH: details.useSSH,
      useQUOR: details.useQUOR,
      settings: details.settings,
      // The store answers null where there are none.
      tags: details.tags ?? undefined,
    })),
  };
  return JSON.stringify(file, undefined, 4);
}

/** Reads a whole file or fails: a bad one must not be taken over in parts. */
export function readConnectionFile(
  text: string,
  root: string,
): { connections: ConnectionDetails[]; connectionTags?: TagDefinitions } {
  const { connections, connectionTags, version } = recordOf(JSON.parse(text));
  if (version !== 1 || !Array.isArray(connections)) throw invalidFile();
  return {
    connections: connections.map((connection) => importedConnection(recordOf(connection), root)),
    connectionTags:
      typeof connectionTags === "object" && connectionTags && !Array.isArray(connectionTags)
        ? sanitizeTags(connectionTags)
        : undefined,
  };
}

function importedConnection(exported: Record<string, unknown>, root: string): ConnectionDetails {
  const { caption, dbType, description, folderPath, options, settings, tags } = exported;
  if (
    typeof caption !== "string" ||
    typeof description !== "string" ||
    !Object.values(DBType).includes(dbType as DBType) ||
    typeof options !== "object" ||
    options === null
  ) {
    throw invalidFile();
  }
  const unusable = unusableOption(options);
  if (unusable) throw invalidFile(`The option "${unusable}" of "${caption}" is no text.`);
  if (Array.isArray(settings) || unusableSetting(recordOf(settings ?? {}))) {
    throw invalidFile(`The settings of "${caption}" cannot be used.`);
  }
  return {
    id: -1,
    index: -1,
    dbType: dbType as DBType,
    caption,
    description,
    // A password would take the place of the user's own.
    options: takeSecrets(options).clean as ConnectionDetails["options"],
    folderPath: resolveImportedFolderPath(root, typeof folderPath === "string" ? folderPath : "/"),
    useSSH: exported.useSSH as boolean | undefined,
    useQUOR: exported.useQUOR as boolean | undefined,
    settings: (settings ?? undefined) as ConnectionDetails["settings"],
    tags: Array.isArray(tags) ? tags.filter((tag) => typeof tag === "string") : undefined,
  };
}

function recordOf(value: unknown): Record<string, unknown> {
  if (typeof value !== "object" || value === null) throw invalidFile();
  return value as Record<string, unknown>;
}

function invalidFile(cause?: string): Error {
  return new Error("Invalid connection export file.", { cause });
}

/** "/" or "/" and the folders, whatever slashes the text has at its ends. */
export function normalizeFolderPath(path = "/"): string {
  return `/${path.trim().replace(/^\/+|\/+$/g, "")}`;
}

export function getRelativeFolderPath(path: string | undefined, root: string): string {
  const full = normalizeFolderPath(path);
  const start = normalizeFolderPath(root);
  if (start === "/") return full;
  if (full === start) return "/";
  return full.startsWith(`${start}/`) ? full.slice(start.length) : full;
}

export function resolveImportedFolderPath(root: string, relative: string): string {
  const start = normalizeFolderPath(root);
  const path = normalizeFolderPath(relative);
  if (path === "/") return start;
  return start === "/" ? path : start + path;
}
