import { DataModel, type DataModelChange } from "../../app/entries/data-model";
import { createTreeEntryState, EntityType } from "../../app/entries/entity-types";
import type { ConnectionDetails } from "../../base";
import {
  type AppProvider,
  AppProviderEntry,
  type ConnectionDocumentEntry,
  ConnectionPageEntry,
  createOverviewItem,
  type OpenDocumentEntry,
  type OverviewEntry,
  type SchemaDiagramDetails,
  type SchemaDiagramEntry,
  type ShellSessionDetails,
  type ShellSessionEntry,
  type ShellSessionRootEntry,
  type StandaloneDocumentEntry,
  selectable,
} from "./open-document-entry";

interface DocumentParameters {
  pageId: string;
  id: string;
  caption: string;
  connection: ConnectionDetails;
}

/** What is to be opened, by kind. */
export type OpenDocumentRequest =
  | { type: EntityType.AppProvider | EntityType.Overview | EntityType.ShellSessionRoot }
  | {
      type: EntityType.StandaloneDocument;
      parameters: { id: string; caption: string; language: string };
    }
  | { type: EntityType.ConnectionPage; parameters: Omit<DocumentParameters, "id"> }
  | { type: EntityType.ShellSession; parameters: ShellSessionDetails }
  | {
      type: EntityType.SchemaDiagram;
      parameters: { diagram: SchemaDiagramDetails; connection?: ConnectionDetails };
    }
  | { type: EntityType.Script; parameters: DocumentParameters & { language: string } }
  | { type: EntityType.AdminPage; parameters: DocumentParameters & { pageType: string } }
  | { type: EntityType.Notebook | EntityType.CloudMigration; parameters: DocumentParameters };

type Changes = Array<DataModelChange<OpenDocumentEntry>>;

const defaultCaption = "Ostra Shell";

/**
 * The tree of everything that is open in the main window. Whoever opens and closes tabs tells it.
 * Every operation takes a provider; without one, the application's own documents are meant.
 */
export class OpenDocumentDataModel extends DataModel<OpenDocumentEntry> {
  private defaultProvider = new AppProviderEntry(defaultCaption);
  private readonly providers = new Map<AppProvider, AppProviderEntry>();
  private readonly addedRoots: OpenDocumentEntry[] = [];

  static isDocumentType(type: EntityType, ...types: EntityType[]): boolean {
    return types.includes(type);
  }

  get roots(): OpenDocumentEntry[] {
    if (this.providers.size > 0) return [...this.providers.values(), ...this.addedRoots];
    const { connectionOverview, connectionPages, documentPages, schemaDiagramPages } =
      this.defaultProvider;
    const { shellSessionRoot } = this.defaultProvider;
    return [
      connectionOverview,
      ...schemaDiagramPages,
      ...connectionPages,
      ...documentPages,
      ...(shellSessionRoot.sessions.length > 0 ? [shellSessionRoot] : []),
      ...this.addedRoots,
    ];
  }

  get overview(): OverviewEntry {
    return this.defaultProvider.connectionOverview;
  }

  addRoot(entry: OpenDocumentEntry): void {
    this.addedRoots.push(entry);
  }

  removeAddedRoot(entry: OpenDocumentEntry): void {
    removeFrom(this.addedRoots, entry);
  }

  clear(): void {
    this.providers.clear();
    this.defaultProvider = new AppProviderEntry(defaultCaption);
    this.notifySubscribers([{ action: "clear" }]);
  }

  // Providers.

  openProvider(provider?: AppProvider): AppProviderEntry | undefined {
    if (!provider) return undefined;
    const changes: Changes = [];
    const entry = this.provide(provider, changes);
    if (changes.length > 0) this.notifySubscribers(changes);
    return entry;
  }

  /** Closes all providers when none is named. True when none is left. */
  closeProvider(provider?: AppProvider): boolean {
    if (!provider) {
      this.providers.clear();
      this.notifySubscribers([{ action: "clear" }]);
      return true;
    }
    const entry = this.providers.get(provider);
    this.providers.delete(provider);
    this.notifySubscribers(entry ? [{ action: "remove", entry }] : []);
    return this.providers.size === 0;
  }

  findProvider(provider: AppProvider): AppProviderEntry | undefined {
    return this.providers.get(provider);
  }

  /** True when a provider has a page of the connection. */
  isOpen(connection: ConnectionDetails): boolean {
    return Array.from(this.providers.values()).some(({ connectionPages }) =>
      connectionPages.some(({ details }) => details.id === connection.id),
    );
  }

  createUniqueCaption(): string {
    if (this.providers.size === 0) return defaultCaption;
    const taken = new Set(Array.from(this.providers.values(), ({ caption }) => caption));
    for (let number = 2; number <= 99; number++) {
      const caption = `${defaultCaption} (${number})`;
      if (!taken.has(caption)) return caption;
    }
    return "";
  }

  createAppProviderEntry(caption: string, provider?: AppProvider): AppProviderEntry {
    return new AppProviderEntry(caption, provider);
  }

  createOverviewItem(parent: AppProviderEntry, provider?: AppProvider): OverviewEntry {
    return createOverviewItem(parent, provider);
  }

  // Documents.

  /** The entry of what is opened, which is made unless it is there. */
  openDocument(
    provider: AppProvider | undefined,
    request: OpenDocumentRequest,
  ): OpenDocumentEntry | undefined {
    const changes: Changes = [];
    const owner = this.provide(provider, changes);
    const entry = this.open(owner, request, changes);
    this.notifySubscribers(changes);
    return entry;
  }

  /** Without the id of a document, all documents of the page go. An empty page goes with its last. */
  closeDocument(
    provider: AppProvider | undefined,
    { id, pageId }: { id?: string; pageId?: string },
  ): void {
    const owner = this.ownerOf(provider);
    if (!owner) return;

    for (const pages of [owner.documentPages, owner.schemaDiagramPages]) {
      const document = pages.find((page) => page.id === id);
      if (document) {
        removeFrom(pages as OpenDocumentEntry[], document);
        this.notifySubscribers([{ action: "remove", entry: document }]);
        return;
      }
    }

    const changes: Changes = [];
    const page = owner.connectionPages.find((candidate) => candidate.id === pageId);
    if (page) {
      const document = page.documents.find((candidate) => candidate.id === id);
      if (id === undefined) {
        page.documents.length = 0;
        changes.push({ action: "clear", entry: page });
      } else if (document) {
        removeFrom(page.documents, document);
        changes.push({ action: "remove", entry: document });
      }
      if (page.documents.length === 0) {
        removeFrom(owner.connectionPages, page);
        changes.push({ action: "remove", entry: page });
      }
    }
    const isEmpty =
      owner.connectionPages.length === 0 && owner.shellSessionRoot.sessions.length === 0;
    if (provider && isEmpty) this.providers.delete(provider);
    this.notifySubscribers(changes);
  }

  /** Takes back the entry of a document that could not be shown. Its page stays, even if empty. */
  withdrawDocument(entry: ConnectionDocumentEntry): void {
    removeFrom(entry.parent.documents, entry);
    this.notifySubscribers([{ action: "remove", entry }]);
  }

  addConnectionWorkspace(
    provider: AppProvider | undefined,
    details: ConnectionDetails,
    pageId: string,
    caption = details.caption,
  ): ConnectionPageEntry {
    const parent = this.openProvider(provider);
    const { connectionPages } = parent ?? this.defaultProvider;
    const known = connectionPages.find(({ id }) => id === pageId);
    if (known) return known;
    const page = new ConnectionPageEntry(pageId, details, caption, parent);
    connectionPages.push(page);
    this.notifySubscribers([{ action: "add", entry: page }]);
    return page;
  }

  /** Of one provider, or of all. */
  getAllDocuments(provider?: AppProviderEntry): OpenDocumentEntry[] {
    const held = this.providers.size > 0 ? [...this.providers.values()] : [this.defaultProvider];
    return (provider ? [provider] : held).flatMap(({ connectionPages, documentPages }) => [
      ...connectionPages.flatMap(({ documents }) => documents),
      ...documentPages,
    ]);
  }

  // Shell sessions.

  addShellSession(
    provider: AppProvider | undefined,
    session: ShellSessionDetails,
  ): ShellSessionEntry {
    const changes: Changes = [];
    const { shellSessionRoot } = this.provide(provider, changes);
    const entry = putSession(shellSessionRoot, session, changes);
    this.notifySubscribers(changes);
    return entry;
  }

  removeShellSession(provider: AppProvider | undefined, sessionId: string): void {
    const root = this.ownerOf(provider)?.shellSessionRoot;
    const entry = root?.sessions.find(({ details }) => details.sessionId === sessionId);
    if (root && entry) removeFrom(root.sessions, entry);
    this.notifySubscribers(entry ? [{ action: "remove", entry }] : []);
  }

  /** Takes over the list of all sessions that the provider has now. */
  updateSessions(provider: AppProvider, sessions: ShellSessionDetails[]): void {
    const known = this.providers.get(provider);
    const owner = known ?? this.provide(provider, []);
    this.notifySubscribers([{ action: known ? "update" : "add", entry: owner }]);
    const ids = new Set(sessions.map(({ sessionId }) => sessionId));
    for (const { details } of [...owner.shellSessionRoot.sessions].reverse()) {
      if (!ids.has(details.sessionId)) this.removeShellSession(provider, details.sessionId);
    }
    for (const session of sessions) this.addShellSession(provider, session);
  }

  // Finding entries.

  findDocument(
    provider: AppProvider | undefined,
    documentId: string,
  ): OpenDocumentEntry | undefined {
    return (
      this.findConnectionDocument(provider, documentId) ??
      this.ownerOf(provider)?.documentPages.find(({ id }) => id === documentId) ??
      this.findSessionDocument(provider, documentId)
    );
  }

  /** In the named page, in the first page of the named connection, or anywhere. */
  findConnectionDocument(
    provider: AppProvider | undefined,
    documentId: string,
    connectionId?: number,
    pageId?: string,
  ): ConnectionDocumentEntry | undefined {
    return this.documentsOf(provider, connectionId, pageId).find(({ id }) => id === documentId);
  }

  findSessionDocument(
    provider: AppProvider | undefined,
    entryId: string,
  ): ShellSessionEntry | undefined {
    const sessions = this.ownerOf(provider)?.shellSessionRoot.sessions;
    return sessions?.find(({ id }) => id === entryId);
  }

  findConnectionDocumentsByType(
    provider: AppProvider | undefined,
    type: EntityType,
    connectionId?: number,
    pageId?: string,
  ): OpenDocumentEntry[] {
    const owner = this.ownerOf(provider);
    if (!owner) return [];
    const documents =
      connectionId === undefined
        ? this.getAllDocuments(owner)
        : this.documentsOf(provider, connectionId, pageId);
    return documents.filter((document) => document.type === type);
  }

  findConnections(provider: AppProvider | undefined, connectionId: number): ConnectionPageEntry[] {
    const pages = this.ownerOf(provider)?.connectionPages ?? [];
    const found = pages.filter(({ details }) => details.id === connectionId);
    return provider ? found.slice(0, 1) : found;
  }

  private documentsOf(
    provider: AppProvider | undefined,
    connectionId?: number,
    pageId?: string,
  ): ConnectionDocumentEntry[] {
    const pages = this.ownerOf(provider)?.connectionPages ?? [];
    if (connectionId === undefined) return pages.flatMap(({ documents }) => documents);
    const page = pages.find(({ details, id }) =>
      pageId === undefined ? details.id === connectionId : id === pageId,
    );
    return page?.documents ?? [];
  }

  private ownerOf(provider?: AppProvider): AppProviderEntry | undefined {
    return provider ? this.providers.get(provider) : this.defaultProvider;
  }

  private provide(provider: AppProvider | undefined, changes: Changes): AppProviderEntry {
    const known = this.ownerOf(provider);
    if (known) return known;
    const entry = new AppProviderEntry(provider!.caption, provider);
    this.providers.set(provider!, entry);
    changes.push({ action: "add", entry });
    return entry;
  }

  private open(
    owner: AppProviderEntry,
    request: OpenDocumentRequest,
    changes: Changes,
  ): OpenDocumentEntry | undefined {
    switch (request.type) {
      case EntityType.AppProvider:
        return owner;
      case EntityType.Overview:
        return owner.connectionOverview;
      case EntityType.ShellSessionRoot:
        return undefined;
      case EntityType.ShellSession:
        return putSession(owner.shellSessionRoot, request.parameters, changes);
      case EntityType.StandaloneDocument: {
        const { caption, id, language } = request.parameters;
        return findOrAdd<StandaloneDocumentEntry>(owner.documentPages, id, changes, () =>
          selectable({
            id,
            type: request.type,
            caption,
            state: createTreeEntryState(true),
            language,
          }),
        );
      }
      case EntityType.SchemaDiagram: {
        const { connection, diagram } = request.parameters;
        return findOrAdd<SchemaDiagramEntry>(owner.schemaDiagramPages, diagram.id, changes, () => ({
          id: diagram.id,
          type: request.type,
          caption: diagram.caption,
          state: createTreeEntryState(true, true),
          parent: owner,
          diagram,
          connection,
        }));
      }
      case EntityType.ConnectionPage:
        return pageOf(owner, request.parameters, changes);
      default: {
        const { parameters, type } = request;
        const page = pageOf(
          owner,
          { ...parameters, caption: parameters.connection.caption },
          changes,
        );
        return findOrAdd<ConnectionDocumentEntry>(page.documents, parameters.id, changes, () =>
          selectable({
            id: parameters.id,
            type,
            caption: parameters.caption,
            alternativeCaption: `${parameters.caption} (${page.caption})`,
            state: createTreeEntryState(true),
            parent: page,
            ...(type === EntityType.Script && { language: request.parameters.language }),
            ...(type === EntityType.AdminPage && { pageType: request.parameters.pageType }),
          }),
        );
      }
    }
  }
}

function pageOf(
  owner: AppProviderEntry,
  { caption, connection, pageId }: Omit<DocumentParameters, "id">,
  changes: Changes,
): ConnectionPageEntry {
  return findOrAdd(
    owner.connectionPages,
    pageId,
    changes,
    () => new ConnectionPageEntry(pageId, connection, caption, owner),
  );
}

function findOrAdd<Entry extends OpenDocumentEntry>(
  entries: Entry[],
  id: string,
  changes: Changes,
  create: () => Entry,
): Entry {
  const known = entries.find((entry) => entry.id === id);
  if (known) return known;
  const entry = create();
  entries.push(entry);
  changes.push({ action: "add", entry });
  return entry;
}

function putSession(
  root: ShellSessionRootEntry,
  details: ShellSessionDetails,
  changes: Changes,
): ShellSessionEntry {
  const caption = details.caption ?? "";
  const known = root.sessions.find((session) => session.details.sessionId === details.sessionId);
  if (known) {
    Object.assign(known, { caption, details });
    changes.push({ action: "update", entry: known });
    return known;
  }
  const { sessionId: id } = details;
  const state = createTreeEntryState(true);
  return findOrAdd<ShellSessionEntry>(root.sessions, id, changes, () =>
    selectable({ id, type: EntityType.ShellSession, caption, state, parent: root, details }),
  );
}

function removeFrom<Entry>(list: Entry[], entry: Entry): void {
  const index = list.indexOf(entry);
  if (index >= 0) list.splice(index, 1);
}

declare module "../../app/entries/document-context" {
  interface DocumentModels {
    documentDataModel: OpenDocumentDataModel;
  }
}
