import { CdmEntityType, createTreeEntryState, type TreeEntryState } from "../../app";
import { formatBytes, uuid } from "../../base";
import {
  type CdmEntry,
  type ConnectionEntry,
  type LoadProgress,
  removeFrom,
} from "../../main/connections/tree/cdm-entry";
import type { KaloRootEntry } from "../../main/connections/tree/rest-service";
import type {
  KaloAuthApp,
  KaloContentFile,
  KaloContentSet,
  KaloDbObject,
  KaloRouter,
  KaloRouterService,
  KaloSchema,
  KaloService,
  KaloUser,
} from "../../messaging/shell/kalo-records";
import { isPrivate, routerVersion, serviceStatus } from "./status-texts";

type Parent = CdmEntry & { readonly connection: ConnectionEntry };

/** Loads what lies below an entry. False when that failed; the user has been told then. */
type Load<Entry> = (entry: Entry, progress?: LoadProgress) => Promise<boolean>;

/** An entry below the REST services of a connection, with the backend's record of it. */
abstract class KaloEntry<Details> implements CdmEntry {
  abstract readonly type: CdmEntityType;
  readonly id: string = uuid();
  readonly state: TreeEntryState = createTreeEntryState();
  description?: string;

  constructor(
    readonly parent: Parent,
    public details: Details,
    public caption: string,
  ) {}

  get connection(): ConnectionEntry {
    return this.parent.connection;
  }
}

/** One that has nothing below it. */
abstract class KaloLeaf<Details> extends KaloEntry<Details> {
  override readonly state = createTreeEntryState(true, true);
}

export class KaloServiceEntry extends KaloEntry<KaloService> {
  readonly type = CdmEntityType.KaloService;
  schemas: KaloSchemaEntry[] = [];
  contentSets: KaloContentSetEntry[] = [];
  authApps: KaloServiceAuthAppEntry[] = [];

  constructor(
    override readonly parent: KaloRootEntry,
    details: KaloService,
    caption: string,
    private readonly load: Load<KaloServiceEntry>,
  ) {
    super(parent, details, caption);
    this.show(details, caption);
  }

  show(details: KaloService, caption: string): void {
    this.details = details;
    this.caption = caption;
    this.description = serviceStatus(details);
  }

  getChildren(): CdmEntry[] {
    const isVisible = ({ details }: KaloSchemaEntry | KaloContentSetEntry) =>
      this.parent.showPrivateItems || !isPrivate(details);
    return [
      ...this.schemas.filter(isVisible),
      ...this.contentSets.filter(isVisible),
      ...this.authApps,
    ];
  }

  removeChild(child: CdmEntry): boolean {
    return [this.schemas, this.contentSets, this.authApps].some((list) =>
      removeFrom(list as CdmEntry[], child),
    );
  }

  refresh(): Promise<boolean> {
    return this.load(this);
  }
}

export class KaloSchemaEntry extends KaloEntry<KaloSchema> {
  readonly type = CdmEntityType.KaloSchema;
  dbObjects: KaloDbObjectEntry[] = [];

  constructor(
    override readonly parent: KaloServiceEntry,
    details: KaloSchema,
    private readonly load: Load<KaloSchemaEntry>,
  ) {
    super(parent, details, "");
    this.show(details);
  }

  show(details: KaloSchema): void {
    this.details = details;
    this.caption = `${details.requestPath} (${details.name})`;
  }

  getChildren(): CdmEntry[] {
    const { showPrivateItems } = this.parent.parent;
    return this.dbObjects.filter(({ details }) => showPrivateItems || !isPrivate(details));
  }

  removeChild(child: CdmEntry): boolean {
    return removeFrom(this.dbObjects, child);
  }

  refresh(): Promise<boolean> {
    return this.load(this);
  }
}

export class KaloDbObjectEntry extends KaloLeaf<KaloDbObject> {
  readonly type = CdmEntityType.KaloDbObject;

  constructor(parent: KaloSchemaEntry, details: KaloDbObject) {
    super(parent, details, details.requestPath);
    this.description = details.name;
  }
}

export class KaloContentSetEntry extends KaloEntry<KaloContentSet> {
  readonly type = CdmEntityType.KaloContentSet;
  files: KaloContentFileEntry[] = [];

  constructor(
    override readonly parent: KaloServiceEntry,
    details: KaloContentSet,
    private readonly load: Load<KaloContentSetEntry>,
  ) {
    super(parent, details, details.requestPath);
  }

  show(details: KaloContentSet): void {
    this.details = details;
    this.caption = details.requestPath;
  }

  getChildren(): CdmEntry[] {
    const { showPrivateItems } = this.parent.parent;
    return this.files.filter(({ details }) => showPrivateItems || !isPrivate(details));
  }

  refresh(): Promise<boolean> {
    return this.load(this);
  }
}

export class KaloContentFileEntry extends KaloLeaf<KaloContentFile> {
  readonly type = CdmEntityType.KaloContentFile;

  constructor(parent: KaloContentSetEntry, details: KaloContentFile) {
    super(parent, details, details.requestPath);
    this.description = formatBytes(details.size);
  }
}

/** An authentication app as a service uses it. */
export class KaloServiceAuthAppEntry extends KaloLeaf<KaloAuthApp> {
  readonly type = CdmEntityType.KaloServiceAuthApp;

  constructor(parent: KaloServiceEntry, details: KaloAuthApp) {
    super(parent, details, details.name ?? "unknown");
    this.description = details.authVendor ?? "unknown";
  }
}

/** What the root has below its services: routers, or authentication apps. */
export class KaloGroupEntry implements CdmEntry {
  readonly id = uuid();
  readonly state = createTreeEntryState();
  entries: CdmEntry[] = [];
  /** Absent where the root's own load fills the group. */
  readonly refresh?: CdmEntry["refresh"];

  constructor(
    readonly type: CdmEntityType.KaloRouterGroup | CdmEntityType.KaloAuthAppGroup,
    readonly parent: KaloRootEntry,
    readonly caption: string,
    load?: Load<KaloGroupEntry>,
  ) {
    if (load) this.refresh = (progress) => load(this, progress);
  }

  get connection(): ConnectionEntry {
    return this.parent.connection;
  }

  getChildren(): CdmEntry[] {
    return this.entries;
  }

  removeChild(child: CdmEntry): boolean {
    return removeFrom(this.entries, child);
  }
}

export class KaloAuthAppEntry extends KaloEntry<KaloAuthApp> {
  readonly type = CdmEntityType.KaloAuthApp;
  users: KaloUserEntry[] = [];
  services: KaloService[] = [];

  constructor(
    parent: KaloGroupEntry,
    details: KaloAuthApp,
    private readonly load: Load<KaloAuthAppEntry>,
  ) {
    super(parent, details, "");
    this.show(details);
  }

  show(details: KaloAuthApp): void {
    this.details = details;
    this.caption = details.name || "unknown";
    this.description = details.authVendor || "unknown";
  }

  getChildren(): CdmEntry[] {
    return this.users;
  }

  removeChild(child: CdmEntry): boolean {
    return removeFrom(this.users, child);
  }

  refresh(): Promise<boolean> {
    return this.load(this);
  }
}

export class KaloUserEntry extends KaloLeaf<KaloUser> {
  readonly type = CdmEntityType.KaloUser;

  constructor(
    override readonly parent: KaloAuthAppEntry,
    details: KaloUser,
  ) {
    super(parent, details, details.name || "<unknown>");
  }

  async refresh(): Promise<boolean> {
    this.caption = this.details.name || this.caption;
    return true;
  }
}

export class KaloRouterEntry extends KaloEntry<KaloRouter> {
  readonly type = CdmEntityType.KaloRouter;
  services: KaloRouterServiceEntry[] = [];

  constructor(
    parent: KaloGroupEntry,
    details: KaloRouter,
    readonly requiresUpgrade: boolean,
    private readonly load: Load<KaloRouterEntry>,
  ) {
    super(parent, details, details.address);
    this.show(details);
  }

  show(details: KaloRouter): void {
    this.details = details;
    this.caption = details.address;
    this.description = routerVersion(details);
  }

  getChildren(): CdmEntry[] {
    return this.services;
  }

  refresh(): Promise<boolean> {
    return this.load(this);
  }
}

export class KaloRouterServiceEntry extends KaloLeaf<KaloRouterService> {
  readonly type = CdmEntityType.KaloRouterService;

  constructor(parent: KaloRouterEntry, details: KaloRouterService, status: string) {
    super(parent, details, `${details.serviceUrlHostName ?? ""}${details.serviceUrlContextRoot}`);
    this.description = status;
  }
}
