import { type ContextType, createRef, type DragEvent, type ReactNode } from "react";
import {
  connectionBadgesKey,
  DialogHost,
  DocumentContext,
  dbTypeToIconMap,
  ProfileState,
  Settings,
} from "../../../app";
import {
  ComponentPlacement,
  type ConnectionDetails,
  ConnectionScheme,
  ConnectionTileAction,
  DBType,
  DialogResponseClosure,
  DialogType,
  DragEventType,
  isDesktopHost,
  partition,
  sleep,
  uuid,
} from "../../../base";
import {
  Assets,
  Breadcrumb,
  type BreadcrumbSegment,
  Button,
  ComponentBase,
  type ComponentProperties,
  Container,
  Icon,
  IconGlyph,
  Label,
  Menu,
  type MenuItemProperties,
  Orientation,
  Toolbar,
  UIExplainer,
} from "../../../controls";
import { requisitions } from "../../../messaging";
import type { DataModelChange } from "../../documents";
import { ConnectionEditor } from "../editor/connection-editor";
import { ConnectionTags, connectionTileTags } from "../tags/connection-tags";
import type { CdmEntry } from "../tree/cdm-entry";
import {
  type CatalogueEntry,
  type ConnectionDataModel,
  type ConnectionGroupEntry,
  isConnection,
  isGroup,
} from "../tree/connection-data-model";
import type { ConnectionEntryImpl } from "../tree/connection-entry";
import { ConnectionBrowserPanel } from "./connection-browser-panel";
import {
  ConnectionTile,
  type ConnectionTileProperties,
  type TileActionOptions,
} from "./connection-tile";
import {
  exportConnections,
  importConnections,
  importDavenloftConnections,
} from "./connection-transfer";
import { createFolder, removeFolder } from "./folder-changes";
import { connectionGroupPath, moveEntry, moveTarget, moveTargets } from "./folder-moves";
import { renderGreeting } from "./home-greeting";
import { type HomeTourTargets, homeTourSteps } from "./home-tour";
import {
  browserMenu,
  connectionCommands,
  connectionTileMenu,
  groupTileMenu,
  type MenuEntry,
  menuItems,
  migrationCommand,
  moveToFolderMenu,
} from "./menu-entries";
import { TileFocus } from "./tile-focus";
import "./connection-browser.css";

export interface ConnectionBrowserProperties extends ComponentProperties {
  toolbarItems?: { navigation: ReactNode[]; auxiliary: ReactNode[] };
  showToolbar?: boolean;

  /** The owner stores what the user wants. */
  onAddConnection?(entry: ConnectionEntryImpl): void;
  onUpdateConnection?(entry: ConnectionEntryImpl, details: ConnectionDetails): void;
  onRemoveConnection?(entry: ConnectionEntryImpl): void;
}

interface ConnectionBrowserState {
  /** The folder that is open; none for the top level. */
  currentGroup?: ConnectionGroupEntry;
  /** Where the entry of the open menu can go. */
  moveTargets: MenuEntry[];
  tourActive: boolean;
}

/** A database system of the cloud that a new connection leads to. */
interface CloudSystem {
  id: string;
  displayName?: string;
  description?: string;
  compartmentId?: string;
  endpoints?: Array<{ ipAddress?: string }>;
}

interface NewConnectionRequest {
  veskData?: CloudSystem;
  profileName?: string;
  user?: string;
}

const showGreetingKey = "dbEditor.connectionBrowser.showGreeting";
const sortFoldersKey = "connectionBrowser.sortFoldersFirst";
const backTileId = "-2";

/** The home screen: the user's connections and folders as tiles, a folder at a time. */
export class ConnectionBrowser extends ComponentBase<
  ConnectionBrowserProperties,
  ConnectionBrowserState
> {
  static readonly dbTypeToIconMap = dbTypeToIconMap;
  static override contextType = DocumentContext;
  declare context: ContextType<typeof DocumentContext>;

  override state: ConnectionBrowserState = { moveTargets: [], tourActive: false };

  private readonly editorRef = createRef<ConnectionEditor>();
  private readonly connectionMenuRef = createRef<Menu>();
  private readonly groupMenuRef = createRef<Menu>();
  private readonly browserMenuRef = createRef<Menu>();
  private readonly tilesRef = createRef<HTMLDivElement>();
  private readonly tourRef = createRef<UIExplainer>();
  private readonly tourTargets = {
    newConnection: createRef<HTMLDivElement>(),
    newFolder: createRef<HTMLDivElement>(),
    connectionTile: { current: null as Element | null },
    workspaceSwitcher: { current: null as Element | null },
  } satisfies HomeTourTargets;

  private readonly tileFocus = new TileFocus(() => this.tilesRef.current);
  /** Only the menu that was asked for last opens. */
  private actionMenuRequestId = 0;
  private model?: ConnectionDataModel;
  /** Until then nobody knows whether there are connections. */
  private isLoaded = false;

  override componentDidMount(): void {
    this.model = this.context?.connectionsDataModel;
    this.model?.subscribe(this.modelChanged);
    this.isLoaded = this.roots.length > 0;
    for (const [name, handler] of this.hubHandlers) requisitions.register(name, handler);
    ConnectionTags.load().then(
      () => this.forceUpdate(),
      (error) => console.error(error),
    );
    this.forceUpdate();
  }

  override componentDidUpdate(): void {
    this.tileFocus.update();
  }

  override componentWillUnmount(): void {
    this.model?.unsubscribe(this.modelChanged);
    for (const [name, handler] of this.hubHandlers) requisitions.unregister(name, handler);
  }

  override render(): ReactNode {
    const { showToolbar = true, toolbarItems } = this.props;
    const showGreeting = ProfileState.get(showGreetingKey, true);
    return (
      <Container
        className={this.getEffectiveClassNames(["connectionBrowser"])}
        orientation={Orientation.TopDown}
        fixedScrollbars={false}
      >
        {showToolbar && (
          <Toolbar id="connectionOverviewToolbar" dropShadow={false}>
            {toolbarItems?.navigation}
            <div className="expander" />
            {toolbarItems?.auxiliary}
          </Toolbar>
        )}
        <ConnectionEditor
          ref={this.editorRef}
          id="connectionEditor"
          onAddConnection={this.addConnection}
          onUpdateConnection={this.updateConnection}
        />
        {this.renderMenus()}
        <Container id="connectionBrowserContent" orientation={Orientation.TopDown}>
          {showGreeting && renderGreeting(this.closeGreeting, this.startTour)}
          {this.renderConnections()}
        </Container>
        {isDesktopHost() && (
          <UIExplainer
            ref={this.tourRef}
            steps={homeTourSteps(this.tourTargets)}
            onClose={this.endTour}
          />
        )}
      </Container>
    );
  }

  private renderConnections(): ReactNode {
    const { currentGroup } = this.state;
    const entries = this.shownEntries;
    return (
      <ConnectionBrowserPanel id="connectionBrowserConnectionsPanel">
        <div id="frontPageHeading">
          <Label id="contentTitle" caption="Database Connections" />
          {headingButton(
            "newConnectionButton",
            "New Connection",
            IconGlyph.Add,
            () => void this.showNewConnection(),
            this.tourTargets.newConnection,
          )}
          {headingButton(
            "newFolderButton",
            "New Folder",
            Assets.file.newFolderIcon,
            () => void createFolder(this.currentFolder),
            this.tourTargets.newFolder,
          )}
          {headingButton(
            "connectionBrowserActionsButton",
            "More Actions",
            IconGlyph.KebabHorizontal,
            (event) => this.openBrowserMenu(event.currentTarget as HTMLElement),
          )}
        </div>
        {(currentGroup || entries.some(isGroup)) && (
          <Breadcrumb
            id="connectionBrowserBreadcrumb"
            separator=">"
            path={breadcrumbPath(currentGroup)}
            onSelect={(path) => this.showGroup(this.model?.findConnectionGroupById(path))}
          />
        )}
        <Container
          innerRef={this.tilesRef}
          id="tilesHost"
          role="group"
          aria-label="Connections"
          fixedScrollbars={false}
          onKeyDown={this.handleTileKeys}
          onFocus={this.handleTileFocus}
          onDragEnter={(event) => this.handleDrag(DragEventType.Enter, event)}
          onDragOver={(event) => this.handleDrag(DragEventType.Over, event)}
          onDragLeave={(event) => this.handleDrag(DragEventType.Leave, event)}
          onDrop={(event) => this.handleDrag(DragEventType.Drop, event)}
        >
          {currentGroup && (
            <ConnectionTile
              tileId={backTileId}
              caption="Back"
              description="Go up one folder level"
              icon={Assets.toolbar.pagePreviousIcon}
              type={ConnectionTileAction.Back}
              onAction={this.handleTileAction}
            />
          )}
          {entries.map(this.renderTile)}
          {this.state.tourActive && !this.hasConnections && (
            <ConnectionTile
              tileId="homeTourLocalhost"
              caption="localhost"
              description="Local Ostra server"
              icon={Assets.db.ostraConnectionIcon}
              type={ConnectionTileAction.Open}
            />
          )}
        </Container>
        {this.isLoaded && entries.length === 0 && (
          <div className="emptyFolder">
            <Label
              caption={
                currentGroup ? "This folder is empty." : "Your connections will be listed here."
              }
            />
            <Button caption="New Connection" onClick={() => void this.showNewConnection()} />
          </div>
        )}
      </ConnectionBrowserPanel>
    );
  }

  private renderTile = (entry: CatalogueEntry): ReactNode => {
    const common = { tileId: entry.id, caption: entry.caption, draggable: true };
    return isConnection(entry) ? (
      <ConnectionTile
        key={entry.id}
        {...common}
        description={entry.details.description}
        icon={dbTypeToIconMap.get(entry.details.dbType) ?? Assets.file.defaultIcon}
        type={ConnectionTileAction.Open}
        tags={connectionTileTags(entry.details)}
        withoutMigration={!connectionCommands.has(migrationCommand)}
        onAction={this.handleTileAction}
      />
    ) : (
      <ConnectionTile
        key={entry.id}
        {...common}
        description="Connection Group"
        icon={Assets.file.folderIcon}
        type={ConnectionTileAction.Group}
        onAction={this.handleTileAction}
      />
    );
  };

  private renderMenus(): ReactNode {
    const moveToFolder = moveToFolderMenu(this.state.moveTargets);
    return (
      <>
        <Menu
          ref={this.connectionMenuRef}
          id="connectionTileActionMenu"
          placement={ComponentPlacement.BottomRight}
          isItemDisabled={isUnknownCommand}
          onItemClick={this.handleMenuItem}
        >
          {menuItems(connectionTileMenu(moveToFolder))}
        </Menu>
        <Menu
          ref={this.groupMenuRef}
          id="groupTileActionMenu"
          placement={ComponentPlacement.BottomRight}
          onItemClick={this.handleMenuItem}
        >
          {menuItems(groupTileMenu(moveToFolder))}
        </Menu>
        <Menu
          ref={this.browserMenuRef}
          id="connectionBrowserActionMenu"
          placement={ComponentPlacement.BottomLeft}
          onItemClick={this.handleBrowserMenu}
        >
          {menuItems(browserMenu)}
        </Menu>
      </>
    );
  }

  // What is shown.

  private get roots(): CatalogueEntry[] {
    return this.model?.roots ?? [];
  }

  private get currentFolder(): ConnectionGroupEntry {
    return this.state.currentGroup ?? this.model!.rootGroup;
  }

  private get shownEntries(): CatalogueEntry[] {
    const entries = this.state.currentGroup?.entries ?? this.roots;
    return Settings.get(sortFoldersKey, true) ? partition(entries, isGroup).flat() : entries;
  }

  private get hasConnections(): boolean {
    const holdsConnection = (entry: CatalogueEntry): boolean =>
      isConnection(entry) || entry.entries.some(holdsConnection);
    return this.roots.some(holdsConnection);
  }

  private modelChanged = (changes: ReadonlyArray<DataModelChange<CdmEntry>>): void => {
    this.isLoaded = true;
    const { currentGroup } = this.state;
    const [change] = changes;
    if (changes.length === 1 && change.action === "remove" && change.entry === currentGroup) {
      this.showGroup(currentGroup?.parent);
    } else {
      this.forceUpdate();
    }
  };

  /** Shows a folder. The focus stays among the tiles when it was there. */
  private showGroup(group?: ConnectionGroupEntry): void {
    const left = this.state.currentGroup;
    const hadFocus = this.tilesRef.current?.contains(document.activeElement);
    this.setState({ currentGroup: group?.parent ? group : undefined }, () => {
      if (hadFocus) this.tileFocus.focusTile(left?.id);
    });
  }

  // Tiles.

  private handleTileAction = (
    action: string,
    { tileId }: Readonly<ConnectionTileProperties>,
    options: TileActionOptions,
  ): void => {
    const entry = this.shownEntries.find(({ id }) => id === tileId);
    void this.doHandleTileAction(action, entry, options);
  };

  private async doHandleTileAction(
    action: string,
    entry?: CatalogueEntry,
    options: TileActionOptions = {},
  ): Promise<void> {
    if (action === "menu") {
      const anchor = options.anchorRect ?? options.target?.getBoundingClientRect();
      if (entry && anchor) await this.openTileActionMenu(entry, anchor, !options.anchorRect);
    } else if (entry && isConnection(entry)) {
      await this.runConnectionAction(action, entry, options);
    } else {
      const group = entry ?? this.state.currentGroup?.parent;
      if (!group) return;
      // What is known of the folder shows at once, and what has changed as soon as it comes.
      const isKnown = group.state.initialized;
      if (isKnown) this.showGroup(group);
      await group.refresh();
      if (!isKnown) this.showGroup(group);
    }
  }

  private async runConnectionAction(
    action: string,
    entry: ConnectionEntryImpl,
    { editor }: TileActionOptions,
  ): Promise<void> {
    const { details } = entry;
    switch (action) {
      case "edit":
      case "duplicate":
        await this.editorRef.current?.show(details.dbType, action === "duplicate", "", details);
        break;
      case "remove":
        await this.confirmRemoval(entry);
        break;
      case "open":
      case "open:script":
      case "open:notebook": {
        const initialEditor = action.split(":")[1] ?? editor ?? "default";
        const request = { connection: entry, createNewWorkspace: true, initialEditor };
        void requisitions.execute("openConnectionWorkspace", request);
        requisitions.executeRemote("selectConnectionWorkspace", { connectionId: details.id });
        break;
      }
      case "vyr.newSessionUsingConnection": {
        const session = { sessionId: uuid(), dbConnectionId: details.id, caption: entry.caption };
        await requisitions.execute("openSession", session);
        break;
      }
      default:
        await connectionCommands.get(action)?.(entry);
    }
  }

  private async confirmRemoval(entry: ConnectionEntryImpl): Promise<void> {
    const { closure } = await DialogHost.showDialog({
      id: "deleteConnection",
      type: DialogType.Confirm,
      parameters: {
        prompt: `You are about to remove the connection "${entry.caption}" from the list.`,
        refuse: "Cancel",
        accept: "Confirm",
        default: "Cancel",
      },
    });
    if (closure === DialogResponseClosure.Accept) this.props.onRemoveConnection?.(entry);
  }

  private handleTileKeys = (event: React.KeyboardEvent): void => {
    if (this.tileFocus.handleKey(event.nativeEvent)) {
      event.preventDefault();
      event.stopPropagation();
    }
  };

  private handleTileFocus = (event: React.FocusEvent): void => {
    const tile = event.target.closest<HTMLElement>(".connectionTile");
    if (tile) this.tileFocus.reach(tile);
  };

  /** The host takes dropped files itself, and tells of database files with "dbFileDropped". */
  private handleDrag(type: DragEventType, event: DragEvent): void {
    const { currentTarget, dataTransfer, relatedTarget } = event;
    const hasFiles = dataTransfer.types.includes("Files");
    if (type === DragEventType.Over) {
      event.preventDefault();
      dataTransfer.dropEffect = hasFiles ? "link" : "move";
    } else if (type === DragEventType.Enter && hasFiles) {
      event.preventDefault();
      dataTransfer.effectAllowed = "linkMove";
      currentTarget.classList.add("dropTarget");
    } else if (!currentTarget.contains(relatedTarget as Node | null)) {
      currentTarget.classList.remove("dropTarget");
    }
  }

  // Menus.

  private async openTileActionMenu(
    entry: CatalogueEntry,
    anchor: DOMRect,
    byKeyboard: boolean,
  ): Promise<void> {
    const requestId = ++this.actionMenuRequestId;
    const targets = await moveTargets(entry, this.model!);
    if (requestId !== this.actionMenuRequestId) return;
    await this.setStatePromise((state) => ({ ...state, moveTargets: targets }));
    if (requestId !== this.actionMenuRequestId) return;
    const menu = isGroup(entry) ? this.groupMenuRef : this.connectionMenuRef;
    menu.current?.open(anchor, byKeyboard, undefined, entry);
  }

  private handleMenuItem = (
    { children, command }: Readonly<MenuItemProperties>,
    _altActive: boolean,
    payload: unknown,
  ): boolean => {
    if (children || !command) return false;
    void this.runMenuCommand(command.command, payload as CatalogueEntry);
    return true;
  };

  private async runMenuCommand(command: string, entry: CatalogueEntry): Promise<void> {
    await menuClosed();
    const model = this.model!;
    if (command === "move:newFolder") {
      const target = await createFolder((entry.parent as ConnectionGroupEntry) ?? model.rootGroup);
      if (target) await moveEntry(entry, target, model);
    } else if (command.startsWith("move:")) {
      await moveEntry(entry, await moveTarget(command, model), model);
    } else if (isGroup(entry)) {
      await removeFolder(entry, model);
    } else {
      await this.runConnectionAction(command, entry, {});
    }
  }

  private openBrowserMenu(button: HTMLElement): void {
    this.browserMenuRef.current?.open(button.getBoundingClientRect(), true);
  }

  private handleBrowserMenu = ({ command }: Readonly<MenuItemProperties>): boolean => {
    const root = connectionGroupPath(this.state.currentGroup);
    const run = browserCommands[command?.command ?? ""];
    if (this.model) void run?.(this.model, root);
    return true;
  };

  // Connections that are made or changed in the editor.

  private async showNewConnection({
    profileName,
    user,
    veskData,
  }: NewConnectionRequest = {}): Promise<void> {
    const path = connectionGroupPath(this.state.currentGroup);
    const record = veskData?.id ? cloudRecord(veskData, path, user, profileName) : undefined;
    await this.editorRef.current?.show(DBType.Ostra, true, path, record);
  }

  private addConnection = (details: ConnectionDetails): void => {
    const entry = this.model?.createConnectionEntry(details);
    if (entry) this.props.onAddConnection?.(entry);
  };

  private updateConnection = async (details: ConnectionDetails): Promise<void> => {
    const entry = await this.model?.findConnectionEntryById(details.id);
    if (entry) this.props.onUpdateConnection?.(entry, details);
  };

  // What other parts of the page ask for.

  private readonly hubHandlers = Object.entries({
    settingsChanged: async (change?: { key: string; value: unknown }) => {
      const key = change?.key;
      if (key === connectionBadgesKey) ConnectionTags.updateCache(change?.value);
      if (
        key !== undefined &&
        ![showGreetingKey, sortFoldersKey, connectionBadgesKey].includes(key)
      )
        return false;
      this.forceUpdate();
      return true;
    },
    profileStateChanged: async () => {
      this.forceUpdate();
      return true;
    },
    refreshConnectionGroup: async (folder?: { id: number }) => {
      const group =
        folder && folder.id >= 0 && (await this.model?.findConnectionGroupEntryById(folder.id));
      await (group ? group.refresh() : this.model?.reloadConnections());
      return true;
    },
    dbFileDropped: async (dbFile: string) => {
      this.tilesRef.current?.classList.remove("dropTarget");
      if (!this.model) return false;
      const path = connectionGroupPath(this.state.currentGroup);
      const { length } = await this.model.connectionList(path);
      await this.editorRef.current?.show(DBType.Sqlite, true, "", {
        id: -1,
        dbType: DBType.Sqlite,
        caption: `New Connection ${length}`,
        description: "A new Database Connection",
        useQUOR: false,
        useSSH: false,
        options: { dbFile },
        folderPath: path,
        index: -1,
      });
      return true;
    },
    addNewConnection: async (request: NewConnectionRequest) => {
      await this.showNewConnection(request);
      return true;
    },
    editConnection: (key: ConnectionKey) => this.actOn(key, "edit"),
    duplicateConnection: (key: ConnectionKey) => this.actOn(key, "duplicate"),
    removeConnection: (key: ConnectionKey) => this.actOn(key, "remove"),
  }) as Array<[Parameters<typeof requisitions.register>[0], () => Promise<boolean>]>;

  /** False for a connection that isn't there, so that a waiting job offers it again. */
  private async actOn({ connectionId, folderPath }: ConnectionKey, action: string) {
    const entry = await this.model?.findConnectionEntryById(connectionId, folderPath);
    if (entry) void this.runConnectionAction(action, entry, {});
    return entry !== undefined;
  }

  // Greeting and tour.

  private closeGreeting = (): void => {
    ProfileState.set(showGreetingKey, false);
    void ProfileState.saveState(true);
  };

  private startTour = async (): Promise<void> => {
    await this.setStatePromise((state) => ({ ...state, tourActive: true }));
    this.tourTargets.connectionTile.current =
      this.tilesRef.current?.querySelector(".connectionTile:not(.group, .back)") ?? null;
    this.tourTargets.workspaceSwitcher.current = document.getElementById("workspaceSelector");
    if (!this.tourRef.current?.start()) this.endTour();
  };

  private endTour = (): void => {
    this.tourTargets.connectionTile.current = null;
    this.tourTargets.workspaceSwitcher.current = null;
    this.setState({ tourActive: false });
  };
}

interface ConnectionKey {
  connectionId: number;
  folderPath: string;
}

const browserCommands: Record<string, (model: ConnectionDataModel, root: string) => Promise<void>> =
  { exportConnections, importConnections, importDavenloftConnections };

function headingButton(
  id: string,
  tooltip: string,
  icon: string | IconGlyph,
  onClick: (event: React.MouseEvent | React.KeyboardEvent) => void,
  innerRef?: React.RefObject<HTMLDivElement | null>,
): ReactNode {
  return (
    <Button
      id={id}
      innerRef={innerRef}
      imageOnly
      aria-label={tooltip}
      data-tooltip={tooltip}
      onClick={onClick}
    >
      <Icon src={icon} data-tooltip="inherit" />
    </Button>
  );
}

function breadcrumbPath(group?: ConnectionGroupEntry): BreadcrumbSegment[] {
  const path: BreadcrumbSegment[] = [];
  for (let above = group; above; above = above.parent) {
    const { caption, folderPath, parent } = above;
    path.unshift({ id: folderPath.id, caption: parent ? caption : "Home" });
  }
  if (path.length === 0) path.push({ id: 1, caption: "Home" });
  path[path.length - 1].disabled = true;
  return path;
}

/** Commands of features that this version lacks are shown, but cannot be chosen. */
function isUnknownCommand({ command, disabled }: MenuItemProperties): boolean {
  const id = command?.command ?? "";
  if (id === "vyr.newSessionUsingConnection")
    return requisitions.registrations("openSession") === 0;
  return id.startsWith("vyr.") ? !connectionCommands.has(id) : (disabled ?? false);
}

/** A menu gives the focus back when it closes, and a dialog must remember who had it then. */
function menuClosed(): Promise<void> {
  return sleep(20);
}

function cloudRecord(
  { compartmentId, description = "", displayName = "", endpoints, id }: CloudSystem,
  folderPath: string,
  user?: string,
  profileName = "DEFAULT",
): ConnectionDetails {
  return {
    id: -1,
    index: 0,
    caption: displayName,
    dbType: DBType.Ostra,
    description,
    useQUOR: true,
    useSSH: false,
    folderPath,
    options: {
      user,
      "compartment-id": compartmentId,
      "ostra-db-system-id": id,
      "profile-name": profileName,
      host: endpoints?.[0]?.ipAddress,
      scheme: ConnectionScheme.Ostra,
    },
  };
}
