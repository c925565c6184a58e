import {
  AdminPageTable,
  CdmEntityType,
  createTreeEntryState,
  isAdminPageOffered,
} from "../../../app";
import { uuid } from "../../../base";
import { type CdmEntry, type ConnectionEntry, type EntryCommand, removeFrom } from "./cdm-entry";

/** The pages that also serve a server that is down. */
export const offlineAdminPages: ReadonlySet<string> = new Set(["serverStatus", "ravelinBackup"]);

export interface AdminPageEntry extends CdmEntry {
  readonly parent: AdminEntry;
  readonly connection: ConnectionEntry;
  readonly pageType: string;
  readonly command: EntryCommand;
}

/** The node above the administration pages of a connection. */
export class AdminEntry implements CdmEntry {
  readonly id = uuid();
  readonly type = CdmEntityType.Admin;
  readonly state = createTreeEntryState(false, true);
  readonly caption = "Ostra Administration";
  pages: AdminPageEntry[] = [];

  constructor(readonly parent: ConnectionEntry) {}

  get connection(): ConnectionEntry {
    return this.parent;
  }

  getChildren(): AdminPageEntry[] {
    return this.pages;
  }

  removeChild(child: CdmEntry): boolean {
    return removeFrom(this.pages, child);
  }
}

/** Adds the pages that the server can serve, or those of them that are named. */
export function addAdminSections(entry: AdminEntry, only?: ReadonlySet<string>): void {
  const { connection } = entry;
  for (const row of AdminPageTable) {
    if (only && !only.has(row.pageType)) continue;
    if (!isAdminPageOffered(row, connection.details)) continue;
    const command: EntryCommand = { title: row.commandTitle, command: row.command };
    const page: AdminPageEntry = {
      parent: entry,
      id: uuid(),
      type: CdmEntityType.AdminPage,
      state: { isLeaf: true, initialized: true, expanded: true, expandedOnce: true },
      caption: row.label,
      pageType: row.pageType,
      command,
      connection,
      getChildren: () => [],
    };
    command.arguments = [undefined, row.label, page];
    entry.pages.push(page);
  }
}
