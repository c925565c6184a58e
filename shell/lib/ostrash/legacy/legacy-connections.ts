import { readFileSync } from "node:fs";
import { basename } from "node:path";
import { takeSecrets } from "../../../../protocol/connection-secrets";
import type {
  LegacyConnections,
  LegacyImportIssue,
  LegacyImportPhase,
  LegacyImportReport,
} from "../../../../protocol/legacy-records";
import type { CommandContext } from "../commands/command";
import {
  connectionElements,
  connectionOf,
  GrowingCatalogue,
} from "../importing/import-connections";
import type { XmlElement } from "../importing/xml";
import type { ConnectionFields } from "../store/connections";
import { rootFolderId } from "../store/folders";
import { entriesOf, isMissing, issueOf, type OlderTool, pathOf, TakenItems } from "./older-tools";

/** A file of connections, and the folder of the home screen that new ones of it go to. */
interface ConnectionFile {
  path: string;
  folder?: string;
}

interface WaitingConnection {
  key: string;
  file: ConnectionFile;
  record: ConnectionFields;
}

/** The connections of an older tool that the user has not had yet. */
export class WaitingConnections {
  private readonly waiting: WaitingConnection[] = [];
  /** Connections that this program cannot open. The user is told once. */
  private readonly useless: { key: string; issue: LegacyImportIssue }[] = [];
  private readonly unreadable: LegacyImportIssue[] = [];
  private readonly taken: TakenItems;

  constructor(
    private readonly tool: OlderTool,
    private readonly context: CommandContext,
  ) {
    this.taken = new TakenItems(context.store, context.userId);
    let files: ConnectionFile[] = [];
    try {
      files = connectionFiles[tool]();
    } catch (error) {
      this.unreadable.push(issueOf(pathOf(tool), error));
    }
    for (const file of files) this.read(file);
  }

  describe(): LegacyConnections {
    return {
      connectionsPending: this.waiting.length > 0,
      connectionCount: this.waiting.length,
      issues: [...this.unreadable, ...this.useless.map(({ issue }) => issue)],
    };
  }

  /** How many files they are in. */
  get fileCount(): number {
    return new Set(this.waiting.map(({ file }) => file)).size;
  }

  /** Takes over all of them, without passwords, or none when that fails. */
  import(phase: LegacyImportPhase, profileId: number): LegacyImportReport {
    const { connections, store } = this.context;
    const counts = { imported: 0, merged: 0, skipped: this.useless.length };
    const importAll = store.transaction(() => {
      const catalogue = new GrowingCatalogue(connections, profileId);
      for (const { file, key, record } of this.waiting) {
        counts[catalogue.takeOver(record, () => this.folderOf(file, profileId))]++;
        this.taken.add(key);
      }
      for (const { key } of this.useless) this.taken.add(key);
    });
    importAll();
    const warnings = this.useless.map(({ issue }) => issue);
    return { phase, ...counts, warnings, failed: this.unreadable };
  }

  private read(file: ConnectionFile): void {
    let elements: XmlElement[];
    try {
      elements = connectionElements(readFileSync(file.path, "utf8"));
    } catch (error) {
      if (!isMissing(error)) this.unreadable.push(issueOf(file.path, error));
      return;
    }
    for (const element of elements) {
      try {
        const connection = connectionOf(element);
        const record = { ...connection, options: takeSecrets(connection.options).clean };
        const key = TakenItems.keyOf(this.tool, record);
        if (!this.taken.has(key)) this.waiting.push({ key, file, record });
      } catch (error) {
        const { clean: attributes } = takeSecrets(element.attributes);
        const key = TakenItems.keyOf(this.tool, attributes);
        const issue = issueOf(attributes.caption || basename(file.path), error);
        if (!this.taken.has(key)) this.useless.push({ key, issue });
      }
    }
  }

  private folderOf({ folder }: ConnectionFile, profileId: number): number {
    if (!folder) return rootFolderId;
    const { folders } = this.context;
    const known = folders.listIn(profileId, rootFolderId).find(({ caption }) => caption === folder);
    return (known ?? folders.add(profileId, rootFolderId, folder, {})).id;
  }
}

const connectionFiles: Record<OlderTool, () => ConnectionFile[]> = {
  davenloft: () => [{ path: pathOf("davenloft", "connections.xml") }],
  vscode: () => {
    const names = entriesOf(pathOf("vscode", "profiles"))
      .map(({ name }) => name)
      .filter((name) => /\S.*\.xml$/i.test(name));
    return names.map((name) => ({
      path: pathOf("vscode", "profiles", name),
      // Several profiles become folders, so that what the user kept apart stays apart.
      folder: names.length > 1 ? name.slice(0, -".xml".length).trim() : undefined,
    }));
  },
};
