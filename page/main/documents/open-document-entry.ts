import {
  createTreeEntryState,
  EntityType,
  type TreeEntryState,
} from "../../app/entries/entity-types";
import { type ConnectionDetails, uuid } from "../../base";

/** An entry of the tree of open documents. It holds no content: the tabs do. */
export interface OpenDocumentEntry {
  readonly id: string;
  readonly type: EntityType;
  caption: string;
  readonly state: TreeEntryState;
  readonly parent?: OpenDocumentEntry;
  readonly command?: { title: string; command: string; arguments?: unknown[] };
  getChildren?(): OpenDocumentEntry[];
}

/** Where pages come from besides the application itself. Only its identity counts. */
export interface AppProvider {
  caption: string;
}

export interface ShellSessionDetails {
  sessionId: string;
  caption?: string;
  dbConnectionId?: number;
}

export interface SchemaDiagramDetails {
  id: string;
  caption: string;
}

export interface OverviewEntry extends OpenDocumentEntry {
  readonly parent: AppProviderEntry;
}

export interface ShellSessionEntry extends OpenDocumentEntry {
  details: ShellSessionDetails;
}

export interface StandaloneDocumentEntry extends OpenDocumentEntry {
  readonly language: string;
}

export interface SchemaDiagramEntry extends OpenDocumentEntry {
  readonly diagram: SchemaDiagramDetails;
  /** None for one that shows a file. */
  readonly connection?: ConnectionDetails;
}

export interface ConnectionDocumentEntry extends OpenDocumentEntry {
  readonly parent: ConnectionPageEntry;
  /** The caption with that of the page, where documents of several pages stand together. */
  readonly alternativeCaption: string;
  /** Of scripts. */
  language?: string;
  /** Of administration pages. */
  readonly pageType?: string;
}

/** All that one provider has open. */
export class AppProviderEntry implements OpenDocumentEntry {
  readonly id = uuid();
  readonly type = EntityType.AppProvider;
  readonly state = createTreeEntryState();

  readonly connectionPages: ConnectionPageEntry[] = [];
  readonly documentPages: StandaloneDocumentEntry[] = [];
  readonly schemaDiagramPages: SchemaDiagramEntry[] = [];
  readonly shellSessionRoot: ShellSessionRootEntry;
  readonly connectionOverview: OverviewEntry;

  constructor(
    public caption: string,
    readonly provider?: AppProvider,
  ) {
    this.shellSessionRoot = new ShellSessionRootEntry(this);
    this.connectionOverview = createOverviewItem(this, provider);
  }

  getChildren(): OpenDocumentEntry[] {
    return [
      this.connectionOverview,
      ...this.connectionPages,
      ...this.documentPages,
      ...this.schemaDiagramPages,
      this.shellSessionRoot,
    ];
  }
}

export class ShellSessionRootEntry implements OpenDocumentEntry {
  readonly id = uuid();
  readonly type = EntityType.ShellSessionRoot;
  readonly state = openFromStart();
  readonly caption = "Ostra Shell Consoles";
  readonly sessions: ShellSessionEntry[] = [];

  constructor(readonly parent: AppProviderEntry) {}

  getChildren(): ShellSessionEntry[] {
    return this.sessions;
  }
}

/** A connection that is open, with its documents. */
export class ConnectionPageEntry implements OpenDocumentEntry {
  readonly type = EntityType.ConnectionPage;
  readonly state = openFromStart();
  readonly documents: ConnectionDocumentEntry[] = [];

  constructor(
    readonly id: string,
    readonly details: ConnectionDetails,
    public caption: string,
    readonly parent?: AppProviderEntry,
  ) {}

  getChildren(): ConnectionDocumentEntry[] {
    return this.documents;
  }
}

/** What the user has opened is in view without another click. */
function openFromStart(): TreeEntryState {
  return { ...createTreeEntryState(), expanded: true, expandedOnce: true };
}

/** The home screen. */
export function createOverviewItem(
  parent: AppProviderEntry,
  provider?: AppProvider,
): OverviewEntry {
  return {
    id: uuid(),
    type: EntityType.Overview,
    caption: "DB Connection Overview",
    state: createTreeEntryState(true),
    parent,
    command: { title: "", command: "vyr.openDBBrowser", arguments: [provider] },
  };
}

/** Gives an entry the command that shows it. */
export function selectable<Entry extends OpenDocumentEntry>(entry: Entry): Entry {
  const command = { title: "", command: "vyr.selectDocument", arguments: [entry] };
  return Object.assign(entry, { command });
}
