import type { CdmEntityType } from "../../../app";
import { DataModel, type DataModelChange } from "../../../app/entries/data-model";
import { type ConnectionDetails, errorText, ui } from "../../../base";
import {
  type ConnectionFolder,
  type ConnectionListEntry,
  requisitions,
  ShellInterface,
  webSession,
} from "../../../messaging";
import {
  type CatalogueEntry,
  ConnectionGroupEntry,
  isConnection,
  isGroup,
  keyOf,
  loadedBelow,
  rootFolderId,
} from "./catalogue-entries";
import type { CdmEntry, LoadProgress } from "./cdm-entry";
import { ConnectionEntryImpl } from "./connection-entry";
import { folderCaptions } from "./folder-paths";
import { createObjectScript, dropObject } from "./object-scripts";
import { qualifiedName } from "./object-statements";
import { updateSchemas } from "./schema-objects";

type Changes = Array<DataModelChange<CdmEntry>>;

/**
 * The tree of the user's folders and connections, and of what the connections hold. The backend
 * keeps the catalogue; the model mirrors what has been opened of it.
 */
export class ConnectionDataModel extends DataModel<CdmEntry> {
  readonly rootGroup: ConnectionGroupEntry = this.createGroup({
    id: rootFolderId,
    caption: "/",
    index: 0,
  });

  /** Load the nodes of features that this module doesn't know, such as REST services. */
  readonly loaders = new Map<
    CdmEntityType,
    (entry: CdmEntry, progress?: LoadProgress) => Promise<boolean>
  >();

  private isInitialized = false;
  /** Until then nobody knows whether there are connections. */
  isLoaded = false;
  private readonly loading = new Map<ConnectionGroupEntry, Promise<boolean>>();
  private refreshKaloRoutersTimer?: ReturnType<typeof setInterval>;

  constructor(readonly routerRefreshTime = 10_000) {
    super();
  }

  get roots(): CatalogueEntry[] {
    return this.rootGroup.entries;
  }

  get initialized(): boolean {
    return this.isInitialized;
  }

  async initialize(): Promise<void> {
    if (!this.isInitialized) await this.reloadConnections();
  }

  async reloadConnections(): Promise<void> {
    this.isInitialized = true;
    await this.updateConnectionGroup(this.rootGroup);
  }

  async clear(): Promise<void> {
    await this.closeAllConnections();
    this.rootGroup.entries = [];
    this.rootGroup.state.initialized = false;
    this.isInitialized = this.isLoaded = false;
    this.notifySubscribers([{ action: "clear" }]);
  }

  async closeAllConnections(): Promise<void> {
    const isOpen = (entry: CatalogueEntry) => isConnection(entry) && entry.backend.hasSession;
    await Promise.all(loadedBelow(this.rootGroup, isOpen).map((entry) => closeEntry(entry)));
  }

  /** Keeps the routers of all expanded REST services up to date. */
  get autoRouterRefresh(): boolean {
    return this.refreshKaloRoutersTimer !== undefined;
  }

  set autoRouterRefresh(isOn: boolean) {
    clearInterval(this.refreshKaloRoutersTimer);
    this.refreshKaloRoutersTimer = isOn
      ? setInterval(this.refreshRouters, this.routerRefreshTime)
      : undefined;
  }

  // Finding entries. What has not been loaded yet is loaded on the way.

  async groupList(path = "/"): Promise<ConnectionGroupEntry[]> {
    return (await this.collectEntries(path, isGroup)) as ConnectionGroupEntry[];
  }

  async connectionList(path = "/"): Promise<ConnectionEntryImpl[]> {
    return (await this.collectEntries(path, isConnection)) as ConnectionEntryImpl[];
  }

  /** Each folder comes before what it holds. The folder at the path itself is not asked. */
  async collectEntries(
    path: string,
    matches: (entry: CatalogueEntry) => boolean,
  ): Promise<CatalogueEntry[]> {
    let start: ConnectionGroupEntry | undefined = this.rootGroup;
    // Who looks for something in a folder that has gone must not bring it back.
    for (const caption of folderCaptions(path)) {
      start = start && (await this.findChildGroup(start, caption));
    }
    if (!start) return [];
    await this.loadBelow(start, (group) => !group.state.initialized);
    return loadedBelow(start, matches);
  }

  /** The folder with all that is below it, as the backend knows it now. */
  async flattenGroupList(
    group: ConnectionGroupEntry,
  ): Promise<{ groups: ConnectionGroupEntry[]; connections: ConnectionEntryImpl[] }> {
    await this.loadBelow(group, () => true);
    return {
      groups: [group, ...loadedBelow(group, isGroup)] as ConnectionGroupEntry[],
      connections: loadedBelow(group, isConnection) as ConnectionEntryImpl[],
    };
  }

  /** Makes the folders that are missing. What is new goes to `changes` instead of being announced. */
  async groupFromPath(path: string, changes?: Changes): Promise<ConnectionGroupEntry> {
    let group = this.rootGroup;
    for (const caption of folderCaptions(path)) {
      group =
        (await this.findChildGroup(group, caption, changes)) ??
        (await this.addGroup(group, caption, changes));
    }
    return group;
  }

  async findConnectionEntryById(id: number, path = "/"): Promise<ConnectionEntryImpl | undefined> {
    return (await this.connectionList(path)).find(({ details }) => details.id === id);
  }

  async findConnectionGroupEntryById(
    id: number,
    path = "/",
  ): Promise<ConnectionGroupEntry | undefined> {
    return (await this.groupList(path)).find(({ folderPath }) => folderPath.id === id);
  }

  async findConnectionEntryByCaption(caption: string): Promise<ConnectionEntryImpl | undefined> {
    return (await this.connectionList()).find(({ details }) => details.caption === caption);
  }

  async isValidConnectionId(id: number): Promise<boolean> {
    return (await this.findConnectionEntryById(id)) !== undefined;
  }

  /** Follows captions through the loaded folders. The first one stands for the root. */
  findConnectionGroupByName(captions: readonly string[]): ConnectionGroupEntry | undefined {
    return this.followGroups(captions, ({ caption }) => caption);
  }

  /** As by name, with the ids of the folders. */
  findConnectionGroupById(ids: readonly number[]): ConnectionGroupEntry | undefined {
    return this.followGroups(ids, ({ id }) => id);
  }

  // Changing the tree. Only `dropItem` reaches the backend.

  createConnectionEntry(details: ConnectionDetails): ConnectionEntryImpl {
    return new ConnectionEntryImpl(details.caption, details, this);
  }

  /** Puts a connection into the folder that its record names. */
  async addConnectionEntry(entry: ConnectionEntryImpl): Promise<void> {
    const changes: Changes = [];
    await this.putConnection(entry, changes);
    this.notifySubscribers(changes);
  }

  /** The same, added to `changes` instead of announced. */
  async putConnection(entry: ConnectionEntryImpl, changes: Changes): Promise<void> {
    const group = await this.groupFromPath(entry.details.folderPath, changes);
    const isListed = group.entries.some(
      (other) => isConnection(other) && other.details.id === entry.details.id,
    );
    if (!isListed) {
      group.entries.push(entry);
      entry.parent = group;
      changes.push({ action: "add", entry });
    }
  }

  async updateConnectionDetails(
    changed: ConnectionDetails | ConnectionEntryImpl,
  ): Promise<ConnectionEntryImpl | undefined> {
    const details = changed instanceof ConnectionEntryImpl ? changed.details : changed;
    const entry = await this.findConnectionEntryById(details.id, details.folderPath);
    if (!entry) return undefined;
    entry.details = details;
    entry.caption = details.caption;
    this.notifySubscribers([{ action: "update", entry }]);
    return entry;
  }

  /** Given `changes`, it adds to them instead of announcing. */
  async removeEntry(entry: CdmEntry, changes?: Changes): Promise<void> {
    if (isConnection(entry)) await entry.close();
    const { parent = this.rootGroup as CdmEntry } = entry;
    if (!parent.removeChild) {
      throw new Error(`Invalid entry ${entry.caption} given for removal.`);
    }
    const removed: Changes = parent.removeChild(entry) ? [{ action: "remove", entry }] : [];
    if (changes) changes.push(...removed);
    else this.notifySubscribers(removed);
  }

  /** Deletes what the entry stands for. The entry stays until `removeEntry` or a reload. */
  async dropItem(entry: CdmEntry): Promise<void> {
    const { dbConnections } = ShellInterface;
    const profileId = webSession.currentProfileId;
    if (isGroup(entry)) {
      const { id } = entry.folderPath;
      if ((await dbConnections.listAll(profileId, id)).length > 0) {
        throw new Error("Cannot drop a connection group, which is not empty.");
      }
      await dbConnections.removeFolderPath(id);
    } else if (isConnection(entry)) {
      await dbConnections.removeDbConnection(profileId, entry.details.id);
    } else {
      await dropObject(entry);
    }
  }

  getQualifiedName(entry: CdmEntry): string {
    return qualifiedName(entry);
  }

  getCreateSqlScript(
    entry: CdmEntry,
    useDelimiter = false,
    includeDrop = false,
    bareStatement = false,
    upperCase = false,
  ): Promise<string> {
    return createObjectScript(entry, { useDelimiter, includeDrop, bareStatement, upperCase });
  }

  // Loading.

  /** Loads what is below an entry for entries that cannot do it themselves. */
  async updateEntry(entry: CdmEntry, progress?: LoadProgress): Promise<boolean> {
    if (isConnection(entry)) return updateSchemas(entry);
    return (await this.loaders.get(entry.type)?.(entry, progress)) ?? true;
  }

  getCredentials() {
    return webSession.decryptCredentials();
  }

  updateConnections(group = this.rootGroup): Promise<boolean> {
    const loading = this.updateConnectionGroup(group);
    requisitions.executeRemote("connectionsUpdated");
    return loading;
  }

  /** Loads the content of a folder. Connections and folders that are still there stay the same. */
  async updateConnectionGroup(group = this.rootGroup, changes?: Changes): Promise<boolean> {
    const loading = this.loadGroup(group, changes);
    this.loading.set(group, loading);
    try {
      return await loading;
    } finally {
      if (this.loading.get(group) === loading) this.loading.delete(group);
    }
  }

  private async loadGroup(group: ConnectionGroupEntry, changes?: Changes): Promise<boolean> {
    group.state.initialized = true;
    try {
      const { id } = group.folderPath;
      const folderId = id === -1 ? undefined : id;
      const profileId = webSession.currentProfileId;
      const items = await ShellInterface.dbConnections.listAll(profileId, folderId);
      const merged = this.mergeGroup(group, items);
      if (changes) changes.push(...merged);
      else this.notifySubscribers(merged);
      return true;
    } catch (error) {
      void ui.showErrorMessage(
        `Cannot load connections for group ${group.caption}: ${errorText(error)}`,
      );
      return false;
    }
  }

  private mergeGroup(group: ConnectionGroupEntry, items: ConnectionListEntry[]): Changes {
    if (group === this.rootGroup) this.isLoaded = true;
    const former = new Map(group.entries.map((entry) => [keyOf(entry), entry]));
    const added: Changes = [];
    const updated: Changes = [];
    group.entries = items.map((item) => {
      const key = `${item.type === "connection"} ${item.id}`;
      const known = former.get(key);
      former.delete(key);
      const entry = known ?? this.createEntry(item, group);
      if (known) {
        known.caption = item.caption;
        if (isConnection(known)) {
          Object.assign(known.details, item);
        } else {
          known.folderPath = item as ConnectionFolder;
          // Its name stands in the paths of all that lies below it.
          for (const below of loadedBelow(known, isConnection)) {
            (below as ConnectionEntryImpl).updateFolderPath();
          }
        }
      }
      (known ? updated : added).push({ action: known ? "update" : "add", entry });
      return entry;
    });
    const removed = Array.from(former.values(), (entry) => ({ action: "remove" as const, entry }));
    return [...removed, ...updated, ...added];
  }

  private createEntry(item: ConnectionListEntry, group: ConnectionGroupEntry): CatalogueEntry {
    if (item.type !== "connection") return this.createGroup(item as ConnectionFolder, group);
    const entry = this.createConnectionEntry(item as ConnectionDetails);
    entry.parent = group;
    return entry;
  }

  private createGroup(
    folder: ConnectionFolder,
    parent?: ConnectionGroupEntry,
  ): ConnectionGroupEntry {
    return new ConnectionGroupEntry(folder, this, parent);
  }

  private async findChildGroup(
    group: ConnectionGroupEntry,
    caption: string,
    changes?: Changes,
  ): Promise<ConnectionGroupEntry | undefined> {
    const find = () => group.entries.filter(isGroup).find((child) => child.caption === caption);
    if (!find()) await this.updateConnectionGroup(group, changes);
    return find();
  }

  private async addGroup(
    parent: ConnectionGroupEntry,
    caption: string,
    changes?: Changes,
  ): Promise<ConnectionGroupEntry> {
    const profileId = webSession.currentProfileId;
    const { id } = parent.folderPath;
    const folder = await ShellInterface.dbConnections.addFolderPath(profileId, caption, id);
    const group = this.createGroup(folder, parent);
    parent.entries.push(group);
    changes?.push({ action: "add", entry: group });
    return group;
  }

  /** Folders beside each other load at the same time. */
  private async loadBelow(
    group: ConnectionGroupEntry,
    isDue: (group: ConnectionGroupEntry) => boolean,
  ): Promise<void> {
    await (isDue(group) ? this.updateConnectionGroup(group) : this.loading.get(group));
    await Promise.all(group.entries.filter(isGroup).map((child) => this.loadBelow(child, isDue)));
  }

  private followGroups<Key>(
    [, ...path]: readonly Key[],
    keyOfFolder: (folder: ConnectionFolder) => Key,
  ): ConnectionGroupEntry | undefined {
    return path.reduce<ConnectionGroupEntry | undefined>(
      (group, key) =>
        group?.entries.filter(isGroup).find(({ folderPath }) => keyOfFolder(folderPath) === key),
      this.rootGroup,
    );
  }

  private refreshRouters = async (): Promise<void> => {
    for (const { kaloEntry } of await this.connectionList()) {
      if (kaloEntry?.state.expanded) void kaloEntry.refresh();
    }
  };
}

async function closeEntry(entry: CatalogueEntry): Promise<void> {
  if (isConnection(entry)) await entry.close();
}

declare module "../../../app/entries/document-context" {
  interface DocumentModels {
    connectionsDataModel: ConnectionDataModel;
  }
}
