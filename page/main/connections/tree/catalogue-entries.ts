import { CdmEntityType, createTreeEntryState } from "../../../app";
import type { DataModel, DataModelChange } from "../../../app/entries/data-model";
import { uuid } from "../../../base";
import type { ConnectionFolder } from "../../../messaging";
import { type CdmEntry, removeFrom } from "./cdm-entry";
import type { ConnectionEntryImpl } from "./connection-entry";

/** The folder that holds everything else. */
export const rootFolderId = 1;

/** The model of the user's connections, as its folders know it. */
export interface Catalogue extends Pick<DataModel<CdmEntry>, "changeEach"> {
  readonly rootGroup: ConnectionGroupEntry;
  updateConnectionGroup(group: ConnectionGroupEntry): Promise<boolean>;
  flattenGroupList(
    group: ConnectionGroupEntry,
  ): Promise<{ groups: ConnectionGroupEntry[]; connections: ConnectionEntryImpl[] }>;
  dropItem(entry: CdmEntry): Promise<void>;
  removeEntry(entry: CdmEntry, changes?: Array<DataModelChange<CdmEntry>>): Promise<void>;
}

/** A folder of connections. */
export class ConnectionGroupEntry implements CdmEntry {
  readonly id = uuid();
  readonly type = CdmEntityType.ConnectionGroup;
  readonly state = createTreeEntryState();
  caption: string;
  entries: CatalogueEntry[] = [];

  constructor(
    /** As the backend keeps it. */
    public folderPath: ConnectionFolder,
    readonly model: Catalogue,
    public parent?: ConnectionGroupEntry,
  ) {
    this.caption = parent ? folderPath.caption : "";
  }

  getChildren(): CatalogueEntry[] {
    return this.entries;
  }

  removeChild(child: CdmEntry): boolean {
    return removeFrom(this.entries, child);
  }

  refresh(): Promise<boolean> {
    return this.model.updateConnectionGroup(this);
  }
}

export type CatalogueEntry = ConnectionGroupEntry | ConnectionEntryImpl;

export function isGroup(entry: CdmEntry): entry is ConnectionGroupEntry {
  return entry.type === CdmEntityType.ConnectionGroup;
}

export function isConnection(entry: CdmEntry): entry is ConnectionEntryImpl {
  return entry.type === CdmEntityType.Connection;
}

export function keyOf(entry: CatalogueEntry): string {
  return isConnection(entry) ? `true ${entry.details.id}` : `false ${entry.folderPath.id}`;
}

/** An entry that moves stays the same: open pages follow its record. */
export function putInto(folder: ConnectionGroupEntry, entry: CatalogueEntry): void {
  entry.parent?.removeChild?.(entry);
  folder.entries.push(entry);
  entry.parent = folder;
}

export function loadedBelow(
  group: ConnectionGroupEntry,
  matches: (entry: CatalogueEntry) => boolean,
): CatalogueEntry[] {
  return group.entries.flatMap((entry) => [
    ...(matches(entry) ? [entry] : []),
    ...(isGroup(entry) ? loadedBelow(entry, matches) : []),
  ]);
}
