import { type ContextType, createRef, type DragEvent, type ReactNode } from "react";
import {
  connectionBadgesKey,
  DocumentContext,
  dbTypeToIconMap,
  ProfileState,
  Settings,
} from "../../../app";
import { commandMenu } from "../../../app/commands/command-menu";
import { isEnabled } from "../../../app/commands/commands";
import {
  ComponentPlacement,
  type ConnectionDetails,
  ConnectionTileAction,
  DBType,
  DragEventType,
  errorText,
  isDesktopHost,
  KeyboardKeys,
  partition,
  ui,
} from "../../../base";
import {
  Assets,
  Breadcrumb,
  Button,
  ComponentBase,
  type ComponentProperties,
  Container,
  IconButton,
  IconGlyph,
  Label,
  type Menu,
  Orientation,
  Toolbar,
} from "../../../controls";
import { type HubHandlers, requisitions } from "../../../messaging";
import { ConnectionEditor } from "../editor/connection-editor";
import type { ConnectionKey } from "../events";
import { LegacyConfigurationImportPanel } from "../legacy-import/legacy-import-panel";
import { ConnectionTags, connectionTileTags } from "../tags/connection-tags";
import {
  type CatalogueEntry,
  type ConnectionGroupEntry,
  isConnection,
  isGroup,
} from "../tree/catalogue-entries";
import type { TreeCommands } from "../tree/cdm-entry";
import type { ConnectionDataModel } from "../tree/connection-data-model";
import type { ConnectionEntryImpl } from "../tree/connection-entry";
import { ConnectionActions } from "./connection-actions";
import { ConnectionBrowserPanel } from "./connection-browser-panel";
import {
  ConnectionTile,
  type ConnectionTileProperties,
  type TileActionOptions,
  tileDataType,
} from "./connection-tile";
import { transferCommands } from "./connection-transfer";
import { showFileDrag } from "./file-drag";
import { createFolder } from "./folder-changes";
import { connectionGroupPath, moveEntry } from "./folder-moves";
import { renderGreeting } from "./home-greeting";
import { HomeTour } from "./home-tour";
import { cloudRecord, fileRecord, type NewConnectionRequest } from "./prepared-records";
import { breadcrumbPath, stillThere } from "./shown-folder";
import { TileFocus } from "./tile-focus";
import { migrationCommand, TileMenus } from "./tile-menus";
import "./connection-browser.css";

export interface ConnectionBrowserProperties extends ComponentProperties {
  /** What can be done with connections and folders. */
  commands: TreeCommands;
  toolbarItems?: { navigation: ReactNode[]; auxiliary: ReactNode[] };
  showToolbar?: boolean;

  /** The owner stores what the user wants. An answer of false, or a promise of it, keeps the editor open. */
  onAddConnection?(entry: ConnectionEntryImpl): unknown;
  onUpdateConnection?(entry: ConnectionEntryImpl, details: ConnectionDetails): unknown;
  onRemoveConnection?(entry: ConnectionEntryImpl): void;
}

interface ConnectionBrowserState {
  /** The folder that is open; none for the top level. */
  currentGroup?: ConnectionGroupEntry;
  tourActive: boolean;
}

const showGreetingKey = "dbEditor.connectionBrowser.showGreeting";
const sortFoldersKey = "connectionBrowser.sortFoldersFirst";
const backTileId = "-2";

/** Who comes back from a connection finds the folder that it was opened in. */
const lastShown = new WeakMap<ConnectionDataModel, ConnectionGroupEntry | undefined>();

/** The home screen: the user's connections and folders as tiles, a folder at a time. */
export class ConnectionBrowser extends ComponentBase<
  ConnectionBrowserProperties,
  ConnectionBrowserState
> {
  static readonly dbTypeToIconMap = dbTypeToIconMap;
  static override contextType = DocumentContext;
  declare context: ContextType<typeof DocumentContext>;

  override state: ConnectionBrowserState = { tourActive: false };

  private readonly editorRef = createRef<ConnectionEditor>();
  private readonly tileMenusRef = createRef<TileMenus>();
  private readonly browserMenuRef = createRef<Menu>();
  private readonly tilesRef = createRef<HTMLDivElement>();
  private readonly newConnectionRef = createRef<HTMLDivElement>();
  private readonly newFolderRef = createRef<HTMLDivElement>();
  private readonly tourRef = createRef<HomeTour>();

  private readonly actions = new ConnectionActions({
    commands: this.props.commands,
    edit: (details, isNew) => this.showEditor(details.dbType, isNew, "", details),
    remove: (entry) => this.props.onRemoveConnection?.(entry),
  });
  private readonly tileFocus = new TileFocus(() => this.tilesRef.current);
  private model?: ConnectionDataModel;
  private nextFrame = 0;
  /** Until then nobody knows whether there are connections. */
  private isLoaded = false;

  override componentDidMount(): void {
    this.model = this.context?.connectionsDataModel;
    if (this.model) {
      this.setState({ currentGroup: stillThere(lastShown.get(this.model)) });
      this.lifetime.own(this.model.subscribe(this.modelChanged), () =>
        cancelAnimationFrame(this.nextFrame),
      );
    }
    this.lifetime.own(this.tileFocus.followLayout(), requisitions.registerAll(this.hubHandlers));
    this.isLoaded = this.roots.length > 0;
    ConnectionTags.load().then(
      () => this.forceUpdate(),
      (error) => console.error(error),
    );
    this.forceUpdate();
  }

  override componentDidUpdate(): void {
    if (this.model) lastShown.set(this.model, this.state.currentGroup);
    this.tileFocus.update();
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
        <TileMenus
          ref={this.tileMenusRef}
          commands={this.props.commands}
          model={() => this.model!}
        />
        {this.model &&
          commandMenu(
            transferCommands,
            { model: this.model, root: connectionGroupPath(this.state.currentGroup) },
            {
              ref: this.browserMenuRef,
              id: "connectionBrowserActionMenu",
              placement: ComponentPlacement.BottomLeft,
            },
          )}
        <Container id="connectionBrowserContent" orientation={Orientation.TopDown}>
          {showGreeting && renderGreeting(this.closeGreeting, this.startTour)}
          <LegacyConfigurationImportPanel
            onConnectionsImported={() => this.model?.reloadConnections()}
          />
          {this.renderConnections()}
        </Container>
        {isDesktopHost() && (
          <HomeTour
            ref={this.tourRef}
            newConnection={this.newConnectionRef}
            newFolder={this.newFolderRef}
            tiles={this.tilesRef}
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
          <Label id="contentTitle" role="heading" aria-level={1} caption="Database Connections" />
          {headingButton(
            "newConnectionButton",
            "New Connection",
            IconGlyph.Add,
            () => void this.showNewConnection(),
            this.newConnectionRef,
          )}
          {headingButton(
            "newFolderButton",
            "New Folder",
            Assets.file.newFolderIcon,
            this.addFolder,
            this.newFolderRef,
          )}
          {headingButton(
            "connectionBrowserActionsButton",
            "More Actions",
            IconGlyph.KebabHorizontal,
            ({ currentTarget, detail }) =>
              this.browserMenuRef.current?.open(currentTarget.getBoundingClientRect(), !detail),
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
          onKeyDownCapture={this.handleTileKeys}
          onFocus={this.handleTileFocus}
          onDragEnter={(event) => showFileDrag(DragEventType.Enter, event)}
          onDragOver={(event) => showFileDrag(DragEventType.Over, event)}
          onDragLeave={(event) => showFileDrag(DragEventType.Leave, event)}
          onDrop={(event) => showFileDrag(DragEventType.Drop, event)}
        >
          {currentGroup && (
            <ConnectionTile
              tileId={backTileId}
              caption="Back"
              description="Go up one folder level"
              icon={Assets.toolbar.pagePreviousIcon}
              type={ConnectionTileAction.Back}
              onAction={this.handleTileAction}
              onDrop={(event) => this.dropInto(currentGroup.parent!, event)}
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
    const migration = this.props.commands.get(migrationCommand);
    const common = { tileId: entry.id, caption: entry.caption, draggable: true };
    return isConnection(entry) ? (
      <ConnectionTile
        key={entry.id}
        {...common}
        description={entry.details.description}
        icon={dbTypeToIconMap.get(entry.details.dbType) ?? Assets.file.defaultIcon}
        type={ConnectionTileAction.Open}
        tags={connectionTileTags(entry.details)}
        withoutMigration={!migration || !isEnabled(migration, entry)}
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
        onDrop={(event) => this.dropInto(entry, event)}
      />
    );
  };

  /** Who presses Enter once more must not open the connection that had the focus before. */
  private readonly addFolder = async (): Promise<void> => {
    const tiles = this.tilesRef.current!;
    const former = tiles.contains(document.activeElement) ? document.activeElement : null;
    tiles.inert = true;
    const folder = await createFolder(this.currentFolder);
    // Once its tile is there.
    this.forceUpdate(() => {
      tiles.inert = false;
      if (folder) this.tileFocus.focusTile(folder.id);
      else (former as HTMLElement | null)?.focus();
    });
  };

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

  /** Whoever adds a hundred connections does not wait for a hundred drawings. */
  private modelChanged = (): void => {
    this.isLoaded = true;
    cancelAnimationFrame(this.nextFrame);
    this.nextFrame = requestAnimationFrame(this.showModel);
  };

  private showModel = (): void => {
    const { currentGroup } = this.state;
    const group = stillThere(currentGroup);
    if (group === currentGroup) this.forceUpdate();
    else this.showGroup(group);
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
      if (entry && anchor) {
        await this.tileMenusRef.current?.open(entry, anchor, !options.anchorRect);
      }
    } else if (entry && isConnection(entry)) {
      await this.actions.run(action, entry, options);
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

  /** What is typed once a tile was opened is meant for its page: here it would open others. */
  private isEarlyText(event: React.KeyboardEvent): boolean {
    const tile = (event.target as Element).closest(".connectionTile");
    const isText = event.key.length === 1 || event.key === KeyboardKeys.Enter;
    if (!tile || !this.actions.opening.has(tile.id) || !isText) return false;
    return !(event.ctrlKey || event.metaKey || event.altKey);
  }

  /** Before the tile itself, which would open for a blank within a name, or its menu for an "a". */
  private handleTileKeys = (event: React.KeyboardEvent): void => {
    if (this.isEarlyText(event) || this.tileFocus.handleKey(event.nativeEvent)) {
      event.preventDefault();
      event.stopPropagation();
    }
  };

  private handleTileFocus = (event: React.FocusEvent): void => {
    const tile = event.target.closest<HTMLElement>(".connectionTile");
    if (tile) this.tileFocus.reach(tile);
  };

  /** Moves the entry whose tile was dropped on that of a folder. */
  private dropInto(group: ConnectionGroupEntry, event: DragEvent): void {
    const id = event.dataTransfer.getData(tileDataType);
    const entry = this.shownEntries.find((candidate) => candidate.id === id);
    if (entry && entry !== group) void moveEntry(entry, group, this.model!);
  }

  // Connections that are made or changed in the editor.

  private async showNewConnection(request: NewConnectionRequest = {}): Promise<void> {
    const path = connectionGroupPath(this.state.currentGroup);
    await this.showEditor(DBType.Ostra, true, path, cloudRecord(request, path));
  }

  private async showEditor(...request: Parameters<ConnectionEditor["show"]>): Promise<void> {
    try {
      await this.editorRef.current?.show(...request);
    } catch (error) {
      void ui.showErrorMessage(`The connection editor cannot be shown: ${errorText(error)}`);
    }
  }

  /** Who presses Enter once more opens the new one. */
  private addConnection = async (details: ConnectionDetails): Promise<unknown> => {
    const entry = this.model?.createConnectionEntry(details);
    const isAdded = entry && (await this.props.onAddConnection?.(entry));
    if (isAdded) {
      this.forceUpdate(() => {
        if (this.shownEntries.includes(entry)) this.tileFocus.focusTile(entry.id);
      });
    }
    return isAdded;
  };

  private updateConnection = async (details: ConnectionDetails): Promise<unknown> => {
    const entry = await this.model?.findConnectionEntryById(details.id);
    return entry && this.props.onUpdateConnection?.(entry, details);
  };

  // What other parts of the page ask for.

  private readonly hubHandlers: HubHandlers = {
    settingsChanged: async (change) => {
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
    dbFileDropped: async (dbFile) => {
      this.tilesRef.current?.classList.remove("dropTarget");
      if (!this.model) return false;
      const path = connectionGroupPath(this.state.currentGroup);
      const { length } = await this.model.connectionList(path);
      const record = fileRecord(dbFile, length, path);
      await this.showEditor(DBType.Sqlite, true, "", record);
      return true;
    },
    addNewConnection: async (request) => {
      await this.showNewConnection(request);
      return true;
    },
    editConnection: (key) => this.actOn(key, "edit"),
    duplicateConnection: (key) => this.actOn(key, "duplicate"),
    removeConnection: (key) => this.actOn(key, "remove"),
  };

  /** False for a connection that is not there. */
  private async actOn({ connectionId, folderPath }: ConnectionKey, action: string) {
    const entry = await this.model?.findConnectionEntryById(connectionId, folderPath);
    if (entry) void this.actions.run(action, entry);
    return entry !== undefined;
  }

  // Greeting and tour.

  private closeGreeting = (): void => {
    ProfileState.set(showGreetingKey, false);
    void ProfileState.saveState(true);
  };

  private startTour = (): void => {
    // The tile that it explains must be there first.
    this.setState({ tourActive: true }, () => this.tourRef.current?.start());
  };

  private endTour = (): void => this.setState({ tourActive: false });
}

function headingButton(
  id: string,
  tooltip: string,
  icon: string | IconGlyph,
  onClick: (event: React.MouseEvent | React.KeyboardEvent) => void,
  innerRef?: React.RefObject<HTMLDivElement | null>,
): ReactNode {
  return <IconButton id={id} icon={icon} tooltip={tooltip} innerRef={innerRef} onClick={onClick} />;
}
