import { TarnpoolNavigatorTab } from "../../app";
import { runTask } from "../../app/tasks/tasks";
import { Listeners } from "../../base/listeners";
import type { ShellInterfaceQuor, ShellInterfaceSqlEditor } from "../../messaging";
import type {
  TarnpoolStatus,
  TarnpoolTable,
  TarnpoolTask,
  VeskConfigProfile,
} from "../../messaging/shell/cloud-records";
import { emptyTask, type LoadingTask } from "../loading/task";
import type { StorageItem } from "../storage/storage-items";
import { type StorageCloud, StorageTree } from "../storage/storage-tree";
import type { UploadFile } from "../storage/upload";
import { StatusPoll } from "./status-poll";

export type TarnpoolBackend = Pick<
  ShellInterfaceSqlEditor,
  "executeService" | "getCatalogObjects" | "moduleSessionId"
> & {
  quor: StorageCloud &
    Pick<
      ShellInterfaceQuor,
      | "createVeskBucketObjects"
      | "getVeskConfigProfiles"
      | "getVeskDeleteBucketObjects"
      | "getVeskGetTarnpoolStatus"
    >;
};

export interface TarnpoolView {
  tab: TarnpoolNavigatorTab;
  /** Without schema for its tasks, the server is too old. */
  isSupported: boolean;

  /** Whose tables are shown, and where new ones go. */
  schema?: string;
  schemas?: readonly string[];

  refreshesItself: boolean;
  memory?: TarnpoolStatus["memoryStatus"];
  /** Nothing until the first list has come. */
  tables?: readonly TarnpoolTable[];
  tasks?: readonly TarnpoolTask[];
  /** Why the last reading has failed. */
  statusError?: string;

  profiles?: readonly VeskConfigProfile[];
  profile?: VeskConfigProfile;

  files: readonly UploadFile[];
  target?: StorageItem;
  /** Typed behind the target's path. */
  addedPath: string;
  upload: "none" | "running" | "done";

  task: LoadingTask;
  isStartingTask?: boolean;
  loadError?: string;
}

/** What the navigator shows and does. It lives as long as its document, while the page comes and goes. */
export class TarnpoolState {
  view: TarnpoolView = {
    tab: TarnpoolNavigatorTab.Overview,
    isSupported: true,
    refreshesItself: true,
    files: [],
    addedPath: "",
    upload: "none",
    task: emptyTask,
  };

  readonly storage: StorageTree;
  readonly status = new StatusPoll(this);
  /** Where the user has left sashes and lists. */
  readonly places: Record<string, number> = {};
  /** Called when schemas or tables have come or gone on the server. */
  onNewNames?: () => void;

  private readonly listeners = new Listeners();
  readonly subscribe = this.listeners.add;
  private readonly reading = new Map<string, Promise<unknown>>();

  constructor(
    readonly backend: TarnpoolBackend,
    /** The server can be told in which language documents are written. */
    readonly hasLanguages = false,
  ) {
    this.storage = new StorageTree(backend.quor);
  }

  change(part: Partial<TarnpoolView>): void {
    this.view = { ...this.view, ...part };
    this.listeners.tell();
  }

  /** Reads whatever is still missing. What fails is told, and keeps nothing else from being read. */
  async readMissing(): Promise<void> {
    const { profiles, schema, schemas } = this.view;
    await Promise.all([
      schema === undefined && this.once("Cannot read the current schema", this.readSchema),
      profiles === undefined && this.once("Cannot read the cloud profiles", this.readProfiles),
      schemas === undefined && this.once("Cannot read the schemas", this.readSchemas),
    ]);
  }

  async refreshSchemas(): Promise<void> {
    await runTask("Cannot read the schemas", this.readSchemas);
  }

  readonly keepSizes = (panes: ReadonlyArray<{ id: string; currentSize: number }>): void => {
    for (const { currentSize, id } of panes) this.places[id] = currentSize;
  };

  /** The list and memory of another schema say nothing of this one. */
  setSchema(schema: string): void {
    if (schema === this.view.schema) return;
    this.change({ schema, tables: undefined });
    void this.status.refresh();
  }

  showTab(tab: TarnpoolNavigatorTab): void {
    this.change({ tab });
    void this.readMissing();
    if (tab === TarnpoolNavigatorTab.Manage && !this.view.tables) void this.status.refresh();
  }

  setProfile(profile: VeskConfigProfile): void {
    if (profile.profile === this.view.profile?.profile) return;
    this.change({ profile, target: undefined, addedPath: "" });
    void this.storage.show(profile);
  }

  /** Reads the object storage anew. Its profile may be gone by now, and others may have come. */
  async refreshStorage(): Promise<void> {
    const { profile } = this.view;
    await this.once("Cannot read the cloud profiles", this.readProfiles);
    if (profile && profile.profile === this.view.profile?.profile) await this.storage.show(profile);
  }

  private readonly readSchema = async (): Promise<void> => {
    const result = await this.backend.executeService("SELECT DATABASE()");
    const name = result?.rows?.[0]?.[0];
    if (typeof name === "string" && this.view.schema === undefined) this.setSchema(name);
  };

  private readonly readSchemas = async (): Promise<void> => {
    const names = await this.backend.getCatalogObjects("Schema");
    this.change({
      isSupported: names.includes("ostra_tasks"),
      schemas: names.filter((name) => !isSystemSchema(name)),
    });
  };

  private readonly readProfiles = async (): Promise<void> => {
    const profiles = await this.backend.quor.getVeskConfigProfiles();
    const chosen = this.view.profile?.profile;
    const profile =
      profiles.find((each) => each.profile === chosen) ??
      profiles.find(({ isCurrent }) => isCurrent);
    this.change({ profiles });
    if (profile) this.setProfile(profile);
    else this.change({ profile, target: undefined });
  };

  /** Whoever asks while something is being read is served by that. */
  private once(failure: string, read: () => Promise<void>): Promise<unknown> {
    const reading =
      this.reading.get(failure) ??
      runTask(failure, read).finally(() => this.reading.delete(failure));
    this.reading.set(failure, reading);
    return reading;
  }
}

function isSystemSchema(name: string): boolean {
  return (
    name === "ostra" ||
    name.startsWith("ostra_") ||
    ["sys", "information_schema", "performance_schema"].includes(name)
  );
}
