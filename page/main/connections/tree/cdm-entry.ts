import type { CdmEntityType, TreeEntryState } from "../../../app";
import type { CommandTable, TreeCommand } from "../../../app/commands/commands";
import type { DataModelChange } from "../../../app/entries/data-model";
import type { ConnectionDetails } from "../../../base";
import type { Credentials, ShellInterfaceSqlEditor } from "../../../messaging";

/** Hears a line about what is going on, a failure to show, or nothing once all is done. */
export type LoadProgress = (news?: string | Error) => void;

export interface EntryCommand {
  title: string;
  command: string;
  arguments?: unknown[];
}

/** An entry of the connection tree: a folder, a connection, or something that a connection holds. */
export interface CdmEntry {
  readonly id: string;
  readonly type: CdmEntityType;
  caption: string;
  readonly state: TreeEntryState;
  readonly parent?: CdmEntry;
  /** Absent on folders. */
  readonly connection?: ConnectionEntry;
  /** Stands beside the caption. */
  description?: string;
  /** What activating the entry runs. */
  readonly command?: EntryCommand;

  getChildren?(): CdmEntry[];
  /** Takes an entry out of the list that holds it. False when it was not there. */
  removeChild?(child: CdmEntry): boolean;
  /** Loads the children anew. False when that failed; the user has been told then. */
  refresh?(progress?: LoadProgress): Promise<boolean>;
}

/** A connection as the entries below it know it. */
export interface ConnectionEntry extends CdmEntry {
  readonly connection: ConnectionEntry;
  readonly accessManager: ConnectionAccess;
  readonly backend: ShellInterfaceSqlEditor;
  readonly details: ConnectionDetails;
  readonly currentSchema: string;
  readonly isOpen: boolean;
  /** The server is down, and only what works without it is shown. */
  readonly isOffline: boolean;
  /** Objects have come or gone in the open transaction, which may take that back. */
  hasNamesAtStake: boolean;

  /** Opens it, or a lost session as that was. False when the user gave no password. */
  resume(): Promise<boolean>;
  setCurrentSchema(name: string): Promise<void>;
}

/** What a connection needs of the model it belongs to. */
export interface ConnectionAccess {
  getCredentials(): Promise<Credentials | undefined>;
  updateEntry(entry: CdmEntry, progress?: LoadProgress): Promise<boolean>;
  notifySubscribers(changes: ReadonlyArray<DataModelChange<CdmEntry>>): void;
}

/** What features can do with the entries. */
export type TreeCommands = CommandTable<TreeCommand<CdmEntry>>;

export function removeFrom(list: CdmEntry[], entry: CdmEntry): boolean {
  const index = list.indexOf(entry);
  if (index >= 0) list.splice(index, 1);
  return index >= 0;
}
