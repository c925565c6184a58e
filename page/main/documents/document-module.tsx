import { Component, type KeyboardEvent, type ReactNode } from "react";
import {
  answerCloseRequest,
  connectionBadgesKey,
  DocumentContext,
  type DocumentModels,
  ShellTaskDataModel,
} from "../../app";
import { type Command, hostCommands, runCommand } from "../../app/commands/commands";
import { runTask } from "../../app/tasks/tasks";
import { isDesktopHost, Lifetime } from "../../base";
import {
  IconGlyph,
  Label,
  Orientation,
  ProgressIndicator,
  SplitContainer,
  Tabview,
} from "../../controls";
import {
  desktopCommandRegistry,
  type HubEventName,
  type HubHandler,
  requisitions,
} from "../../messaging";
import { ConnectionBrowser } from "../connections/home/connection-browser";
import { ConnectionProcessor } from "../connections/storing/connection-processor";
import { ConnectionTags } from "../connections/tags/connection-tags";
import { ConnectionDataModel } from "../connections/tree/connection-data-model";
import type { Feature } from "../feature";
import type { SideBarState } from "../side-bar/modes";
import { SideBar } from "../side-bar/side-bar";
import { openAdministration } from "./administration";
import { ClassicLayout } from "./classic-layout";
import { followDocuments, tellSelection } from "./host-notices";
import { hubRequests } from "./hub-requests";
import type { DocumentTab } from "./open-document";
import { OpenDocumentDataModel } from "./open-document-data-model";
import { reopenPages } from "./returning-backend";
import { sideBarCommands } from "./side-bar-commands";
import { tabPage } from "./tab-pages";
import { sideBarToggle, TitleBar } from "./title-bar";
import { Workplace } from "./workplace";
import { workplaceCommands } from "./workplace-commands";
import "./workspace.css";

declare module "../../messaging/hub-events" {
  interface HubEvents {
    desktopWindowDirtyStateChanged: { dirty: boolean };
  }
}

interface DocumentModuleState {
  hasSideBar: boolean;
  sideBarWidth: number;
  sections: SideBarState;
}

/** Draws what is open, with the frame around it. */
export class DocumentModule extends Component<
  { features: readonly Feature[] },
  DocumentModuleState
> {
  override state: DocumentModuleState = { hasSideBar: true, sideBarWidth: 250, sections: {} };

  private readonly models: DocumentModels = {
    connectionsDataModel: new ConnectionDataModel(),
    documentDataModel: new OpenDocumentDataModel(),
    shellTaskDataModel: new ShellTaskDataModel(),
  };
  private readonly workplace = new Workplace(
    {
      documents: this.props.features.flatMap(({ documents = [] }) => documents),
      standalone: this.props.features.flatMap(({ standalone = [] }) => standalone),
    },
    this.models.documentDataModel,
    this.models.connectionsDataModel,
    () => new Promise((drawn) => this.forceUpdate(drawn)),
  );
  /** Those of the trees with what only this module can do. */
  private readonly features: readonly Feature[] = [
    ...this.props.features,
    { commands: sideBarCommands(this.workplace, this.models) },
  ];
  private readonly lifetime = new Lifetime();
  /** What the document on the screen does for the hub. */
  private served = { names: "", lifetime: new Lifetime() };
  private shownTab?: DocumentTab;
  private isDirty = false;

  override componentDidMount(): void {
    const { connectionsDataModel } = this.models;
    let isReady = false;
    const commands = this.features.flatMap((feature) => feature.commands ?? []);
    this.lifetime.own(
      () => void connectionsDataModel.closeAllConnections(),
      () => void this.workplace.end(),
      () => this.served.lifetime.end(),
      followDocuments(this.models.documentDataModel),
      requisitions.registerAll({
        ...hubRequests(this.workplace, this.models, () => isReady),
        desktopWindowCloseRequested: (request) =>
          answerCloseRequest(request, () => this.workplace.mayCloseWindow()),
        settingsChanged: this.handleSettingsChanged,
        profileLoaded: async () => {
          await connectionsDataModel.reloadConnections();
          await reopenPages(this.workplace);
          return true;
        },
        socketStateChanged: async () => {
          await this.workplace.redraw();
          return true;
        },
      }),
      desktopCommandRegistry.registerProvider(
        hostCommands(workplaceCommands(commands, connectionsDataModel), () => this.workplace),
      ),
      desktopCommandRegistry.registerProvider(hostCommands([this.sideBarCommand], () => {})),
    );
    const readCatalogue = runTask("The connections could not be read", () =>
      connectionsDataModel.initialize(),
    );
    void this.workplace.progress
      .during("", () => readCatalogue)
      .then(() => {
        isReady = true;
      });
    // Without their colours, tags are not shown.
    void ConnectionTags.load().then(
      () => this.forceUpdate(),
      () => {},
    );
  }

  override componentDidUpdate(): void {
    const { tab } = this.workplace;
    this.serve(tab);
    if (tab !== this.shownTab) tellSelection(this.workplace, tab);
    this.shownTab = tab;
    desktopCommandRegistry.notifyHostStateChanged();
    const dirty = this.workplace.tabs.some(({ document }) => document.status?.isDirty);
    if (dirty === this.isDirty) return;
    this.isDirty = dirty;
    requisitions.executeRemote("desktopWindowDirtyStateChanged", { dirty });
  }

  override componentWillUnmount(): void {
    this.lifetime.end();
  }

  override render(): ReactNode {
    const { hasSideBar, sideBarWidth } = this.state;
    return (
      <DocumentContext.Provider value={this.models}>
        <SplitContainer
          id="mainSplitHost"
          onKeyDown={isDesktopHost() ? undefined : this.handleKey}
          orientation={Orientation.LeftToRight}
          panes={[
            {
              id: "sidebar",
              minSize: 0,
              initialSize: hasSideBar ? sideBarWidth : 0,
              resizable: hasSideBar,
              snap: true,
              collapsed: !hasSideBar,
              content: hasSideBar && this.renderSideBar(),
            },
            { id: "content", minSize: 500, stretch: true, content: this.renderContent() },
          ]}
          onPaneResized={([{ currentSize }]) => this.setState({ sideBarWidth: currentSize })}
        />
      </DocumentContext.Provider>
    );
  }

  private renderSideBar(): ReactNode {
    const { page, workspace } = this.workplace;
    return (
      <div className="desktopSidebarPane" role="region" aria-label={workspace.caption}>
        <div className="desktopSidebarHeader">{sideBarToggle(this.sideBarCommand)}</div>
        <SideBar
          features={this.features}
          workspace={workspace.kind}
          page={page}
          state={this.state.sections}
          onStateChange={(sections) => this.setState({ sections })}
          onUse={(entry) => void openAdministration(this.workplace, entry)}
        />
      </div>
    );
  }

  private renderContent(): ReactNode {
    const { workplace } = this;
    const { text: progress } = workplace.progress;
    return (
      <div className="workspaceContent">
        {isDesktopHost() ? (
          <>
            <TitleBar
              workplace={workplace}
              showSideBar={this.state.hasSideBar ? undefined : this.sideBarCommand}
            />
            {workplace.workspace.kind === "home" ? this.renderHome() : this.renderTabs()}
          </>
        ) : (
          <ClassicLayout workplace={workplace} home={this.renderHome()} />
        )}
        {progress !== undefined && (
          <div className="loadingOverlay">
            <ProgressIndicator id="loadingProgressIndicator" backgroundOpacity={0.95} />
            <Label id="progressMessageId" caption={progress} />
          </div>
        )}
      </div>
    );
  }

  private renderHome(): ReactNode {
    const { connectionsDataModel: model } = this.models;
    return (
      <ConnectionBrowser
        showToolbar={!isDesktopHost()}
        onAddConnection={(entry) => ConnectionProcessor.addConnection(entry, model)}
        onUpdateConnection={(entry, details) =>
          ConnectionProcessor.updateConnection(entry, details, model)
        }
        onRemoveConnection={(entry) => void ConnectionProcessor.removeConnection(entry, model)}
      />
    );
  }

  private renderTabs(): ReactNode {
    const { workplace } = this;
    const { tab: shown, workspace } = workplace;
    const { details, tabs } = workspace;
    const find = (id: string) => tabs.find(({ entry }) => entry.id === id);
    if (!shown) {
      return (
        <div className="desktopWorkspaceEmptyState">
          No content is currently available for this workspace.
        </div>
      );
    }
    return (
      <Tabview
        className="dbModuleTabview"
        stretchTabs={false}
        tabBorderWidth={1}
        contentSeparatorWidth={1}
        canReorderTabs
        selectedId={shown.entry.id}
        pages={tabs.map((tab) =>
          tabPage({
            tab,
            connection: details?.caption,
            isShown: tab === shown,
            close: () => workplace.close([tab]),
          }),
        )}
        // One question for all that close together.
        closeTabs={async (ids) => {
          await workplace.close(ids.map((id) => find(id)!));
        }}
        onSelectTab={(id) => void workplace.show(workspace.id, find(id))}
        onMoveTab={(id, _from, to) => workplace.moveTab(find(id)!, tabs[to])}
      />
    );
  }

  private readonly sideBarCommand: Command = {
    id: "view.toggleSidebar",
    title: "Toggle Sidebar",
    icon: IconGlyph.LayoutSidebarLeft,
    accelerator: "CmdOrCtrl+B",
    run: () => this.setState(({ hasSideBar }) => ({ hasSideBar: !hasSideBar })),
  };

  /** In the desktop host the key belongs to the menu. */
  private readonly handleKey = (event: KeyboardEvent): void => {
    if (!(event.ctrlKey || event.metaKey) || event.key.toLowerCase() !== "b") return;
    event.preventDefault();
    void runCommand(this.sideBarCommand, undefined);
  };

  /**
   * Registers for what the document serves at the moment: menus offer no more. While nobody serves an
   * event, it is offered again.
   */
  private serve(tab: DocumentTab | undefined): void {
    const names = Object.keys(tab?.document.requests ?? {}) as HubEventName[];
    const served = `${tab?.entry.id} ${names}`;
    if (served === this.served.names) return;
    this.served.lifetime.end();
    this.served = { names: served, lifetime: new Lifetime() };
    for (const name of names) {
      const ask: HubHandler<never> = (data) => tab?.document.requests?.[name]?.(data) ?? false;
      this.served.lifetime.own(requisitions.register(name, ask as HubHandler<typeof name>));
    }
  }

  private readonly handleSettingsChanged = async (change?: {
    key: string;
    value: unknown;
  }): Promise<boolean> => {
    if (change?.key === connectionBadgesKey) ConnectionTags.updateCache(change.value);
    // Ticks of menus, and the status area.
    this.forceUpdate();
    return true;
  };
}
