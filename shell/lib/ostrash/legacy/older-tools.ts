import { hash } from "node:crypto";
import { type Dirent, readdirSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import type { LegacyImportIssue } from "../../../../protocol/legacy-records";
import { failureText } from "../backups/texts";
import type { StoreDatabase } from "../store/store";

/**
 * The older tools, each with a folder in the user's home:
 *
 *     ~/.ostra-davenloft-8/connections.xml            connections, as `importConnections` reads them
 *     ~/.ostra-shell-vscode/profiles/<profile>.xml    the same, a file for each profile
 *     ~/.ostra-shell-vscode/logs/<any>.log
 *     <either>/migration/<project>/                   a project of the migration assistant, with the
 *                                                     files that it still has today
 *     <either>/migration/<project>/ssh/               the keys of its jump host
 */
export const olderTools = {
  davenloft: { label: "Ostra Davenloft 8", folder: ".ostra-davenloft-8" },
  vscode: { label: "Ostra Shell for VS Code", folder: ".ostra-shell-vscode" },
} as const;

export type OlderTool = keyof typeof olderTools;

export const pathOf = (tool: OlderTool, ...names: string[]) =>
  join(homedir(), olderTools[tool].folder, ...names);

/** What lies in a folder of an older tool, in a fixed order. One that isn't there is empty. */
export function entriesOf(folder: string): Dirent[] {
  try {
    const entries = readdirSync(folder, { withFileTypes: true });
    return entries.sort((one, other) => (one.name < other.name ? -1 : 1));
  } catch (error) {
    if (isMissing(error)) return [];
    throw error;
  }
}

export const isMissing = (error: unknown) => (error as NodeJS.ErrnoException).code === "ENOENT";

export const issueOf = (item: string, error: unknown): LegacyImportIssue => ({
  item,
  message: failureText(error),
});

/**
 * Remembers what a user has had from older tools, by its content. Nothing comes back because its
 * original was kept, or because the user has deleted it here; what was changed there does.
 */
export class TakenItems {
  constructor(
    private readonly store: StoreDatabase,
    private readonly userId: number,
  ) {}

  static keyOf(tool: OlderTool, content: unknown): string {
    return hash("sha256", JSON.stringify([tool, content]));
  }

  has(key: string): boolean {
    return Boolean(
      this.store
        .prepare("select exists (select 1 from legacy_imports where user_id = ? and item = ?)")
        .pluck()
        .get(this.userId, key),
    );
  }

  add(key: string): void {
    this.store
      .prepare("insert or ignore into legacy_imports (user_id, item) values (?, ?)")
      .run(this.userId, key);
  }
}
