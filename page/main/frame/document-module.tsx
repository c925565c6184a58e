import { Component, createElement, Fragment, type KeyboardEvent, type ReactNode } from "react";
import { menuChoice } from "../../../protocol/native-menus";
import {
  answerCloseRequest,
  connectionBadgesKey,
  DocumentContext,
  type DocumentModels,
  ShellTaskDataModel,
} from "../../app";
import { type Command, hostCommands, runCommand } from "../../app/commands/commands";
import { runTask } from "../../app/tasks/tasks";
import { isDesktopHost, Lifetime, RunMode } from "../../base";
import {
  IconGlyph,
  inHand,
  Label,
  Orientation,
  ProgressIndicator,
  SplitContainer,
} from "../../controls";
import { desktopCommandRegistry, requisitions, webSession } from "../../messaging";
import { hostChanges } from "../connections/storing/host-changes";
import { ConnectionTags } from "../connections/tags/connection-tags";
import type { TreeCommands } from "../connections/tree/cdm-entry";
import { ConnectionDataModel } from "../connections/tree/connection-data-model";
import { openAdministration } from "../documents/commands/administration";
import { hubRequests } from "../documents/commands/hub-requests";
import { pageCommands } from "../documents/commands/page-commands";
import { sideBarCommands } from "../documents/commands/side-bar-commands";
import { workplaceCommands } from "../documents/commands/workplace-commands";
import { OpenDocumentDataModel } from "../documents/open-document-data-model";
import { reopenPages } from "../documents/opening/returning-backend";
import { textsAreSent } from "../documents/opening/sent-texts";
import { UnsavedTexts } from "../documents/opening/unsaved-texts";
import { Workplace } from "../documents/workplace";
import type { Feature } from "../feature";
import type { SideBarState } from "../side-bar/modes";
import { SideBar } from "../side-bar/side-bar";
import { ClassicLayout } from "./classic-layout";
import { Home } from "./home";
import { followDocuments } from "./host-notices";
import { ScreenReport } from "./screen-report";
import { sideBarToggle, TitleBar } from "./title-bar";
import { runMenuChoice, typeAhead } from "./type-ahead";
import { WorkspaceTabs } from "./workspace-tabs";
import "./workspace.css";

const debuggerContent = "communicationDebuggerContentHost";
const debuggerSideBar = "communicationDebuggerSidebarHost";

/** Less shows no names, only the beginnings of some. */
const narrowestSideBar = 100;

/** With the focus nowhere, the keys that run a text would run one that nobody means. */
const ignoreStrayEnter = (event: Event) => {
  const isStray =
    event.target === document.body && (event as globalThis.KeyboardEvent).key === "Enter";
  if (isStray) event.preventDefault();
};

/** Held down, the keys that run a text would run it again and again. */
const ignoreHeldEnter = (event: Event) => {
  const { altKey, ctrlKey, key, metaKey, repeat, shiftKey } = event as globalThis.KeyboardEvent;
  if (!repeat || key !== "Enter" || !(altKey || ctrlKey || metaKey || shiftKey)) return;
  event.preventDefault();
  event.stopPropagation();
};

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
    ...Object.assign({}, ...this.props.features.map(({ models }) => models)),
  };
  private readonly unsaved = new UnsavedTexts(async (id) => {
    const entry = await this.models.connectionsDataModel.findConnectionEntryById(id);
    return entry?.caption;
  });
  private readonly workplace = new Workplace(
    {
      documents: this.props.features.flatMap(({ documents = [] }) => documents),
      standalone: this.props.features.flatMap(({ standalone = [] }) => standalone),
    },
    this.models.documentDataModel,
    this.models.connectionsDataModel,
    () => new Promise((drawn) => this.forceUpdate(drawn)),
    this.unsaved,
    inHand,
    typeAhead,
  );
  /** Those of the features with what only this module can do. */
  private readonly commands: TreeCommands = new Map(
    [
      ...this.props.features.flatMap(({ commands = [] }) => commands),
      ...sideBarCommands(this.workplace, this.models),
    ].map((command) => [command.id, command]),
  );
  private readonly pageCommands = new Map(
    pageCommands(this.workplace, this.models.documentDataModel).map((each) => [each.id, each]),
  );
  private readonly debugger = this.props.features.find((each) => each.debugger)?.debugger;
  private readonly dialogs = this.props.features.flatMap(({ dialogs = [] }) => dialogs);
  private readonly lifetime = new Lifetime();
  private readonly report = new ScreenReport(this.workplace);

  override componentDidMount(): void {
    const { connectionsDataModel } = this.models;
    for (const { branches = {} } of this.props.features) {
      for (const [type, load] of Object.entries(branches)) {
        connectionsDataModel.loaders.set(Number(type), load);
      }
    }
    let isReady = false;
    this.lifetime.listen(window, "resize", this.handleResize);
    this.lifetime.listen(window, "keydown", ignoreStrayEnter);
    this.lifetime.listen(window, menuChoice, runMenuChoice);
    // Before the editor, which has keys of its own.
    this.lifetime.listen(window, "keydown", ignoreHeldEnter, { capture: true });
    this.lifetime.own(
      () => void connectionsDataModel.closeAllConnections(),
      () => this.unsaved.end(),
      () => void this.workplace.end(),
      this.report.end,
      this.workplace.listed.end,
      connectionsDataModel.subscribe(() => this.workplace.followNames()),
      followDocuments(this.models.documentDataModel),
      requisitions.registerAll({
        ...hubRequests(this.workplace, this.models, () => isReady),
        ...hostChanges(connectionsDataModel),
        desktopWindowCloseRequested: (request) =>
          answerCloseRequest(request, async () => {
            if (!(await this.workplace.mayCloseWindow())) return false;
            // What is to be saved is not lost with the window.
            await textsAreSent();
            return true;
          }),
        settingsChanged: this.handleSettingsChanged,
        consoleHasRun: this.workplace.listed.readNames,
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
        hostCommands(
          workplaceCommands([...this.commands.values()], connectionsDataModel),
          () => this.workplace,
          () => this.workplace.arriving,
        ),
      ),
      desktopCommandRegistry.registerProvider(
        // In a browser the frame of the application has a pane for the debugger.
        hostCommands(
          isDesktopHost() ? [this.sideBarCommand, this.debuggerCommand] : [this.sideBarCommand],
          () => {},
        ),
      ),
    );
    const readCatalogue = runTask("The connections could not be read", () =>
      connectionsDataModel.initialize(),
    );
    void this.workplace.progress
      .during("", () => readCatalogue)
      .then(() => {
        isReady = true;
        void this.unsaved.announce();
      });
    // The cloud's own part of the window tells what is wrong. All others work without it.
    this.models.nimbraDataModel?.initialize().catch(() => {});
    // Without their colours, tags are not shown.
    void ConnectionTags.load().then(
      () => this.forceUpdate(),
      () => {},
    );
  }

  override componentDidUpdate(): void {
    this.report.update();
    if (isDesktopHost()) this.workplace.listed.update();
  }

  override componentWillUnmount(): void {
    this.lifetime.end();
  }

  override render(): ReactNode {
    const { hasSideBar, sideBarWidth } = this.state;
    const { debugger: Debugger } = this;
    const { page, pages } = this.workplace;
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
            {
              id: "content",
              // In a small or zoomed window, the names in the side bar would else be gone.
              minSize: Math.min(500, window.innerWidth - 200),
              stretch: true,
              content: this.renderContent(),
            },
          ]}
          onPaneResized={this.handlePaneResized}
        />
        {createElement(
          Fragment,
          null,
          ...this.dialogs.map((dialogs) => createElement(dialogs, { page, pages })),
        )}
        {this.workplace.hasDebugger && Debugger && (
          <Debugger
            contentPortalTargetId={debuggerContent}
            sidebarPortalTargetId={debuggerSideBar}
          />
        )}
      </DocumentContext.Provider>
    );
  }

  private renderSideBar(): ReactNode {
    const { page, tab, workspace } = this.workplace;
    return (
      <div className="desktopSidebarPane" role="region" aria-label={workspace.caption}>
        <div className="desktopSidebarHeader">{sideBarToggle(this.sideBarCommand, true)}</div>
        {workspace.kind === "debugger" ? (
          <div id={debuggerSideBar} />
        ) : (
          <SideBar
            features={this.props.features}
            commands={this.commands}
            pageCommands={this.pageCommands}
            workspace={workspace.kind}
            connection={this.workplace.listed.shown}
            page={page}
            shownDocument={tab?.entry.id}
            state={this.state.sections}
            onStateChange={(sections) => this.setState({ sections })}
            onUse={(entry) => openAdministration(this.workplace, entry)}
          />
        )}
      </div>
    );
  }

  private renderContent(): ReactNode {
    const { workplace } = this;
    const { tab, workspace } = workplace;
    const progress = workplace.progress.textAt(workspace.id);
    const home = <Home workplace={workplace} models={this.models} commands={this.commands} />;
    const views = {
      home,
      debugger: <div id={debuggerContent} />,
      general: <WorkspaceTabs workplace={workplace} />,
      connection: <WorkspaceTabs workplace={workplace} />,
    };
    return (
      <div className="workspaceContent" role="main">
        {isDesktopHost() ? (
          <>
            <TitleBar
              workplace={workplace}
              showSideBar={this.state.hasSideBar ? undefined : this.sideBarCommand}
            />
            {views[workspace.kind]}
          </>
        ) : (
          <ClassicLayout workplace={workplace} home={home} />
        )}
        {progress !== undefined && (
          // Who can go on working sees what he does.
          <div className={`loadingOverlay ${tab ? "beside" : ""}`}>
            <ProgressIndicator
              id="loadingProgressIndicator"
              backgroundOpacity={0.95}
              {...(tab && { linear: true, indicatorWidth: 200, indicatorHeight: 4 })}
            />
            <Label id="progressMessageId" caption={progress} />
          </div>
        )}
      </div>
    );
  }

  private readonly sideBarCommand: Command = {
    id: "view.toggleSidebar",
    title: "Toggle Sidebar",
    icon: IconGlyph.LayoutSidebarLeft,
    accelerator: "CmdOrCtrl+B",
    run: () => this.setState(({ hasSideBar }) => ({ hasSideBar: !hasSideBar })),
  };

  private readonly debuggerCommand: Command = {
    id: "dev.toggleDebugger",
    title: "Toggle Communication Debugger",
    isEnabled: () => this.debugger !== undefined && webSession.runMode === RunMode.LocalUser,
    isChecked: () => this.workplace.hasDebugger,
    run: () => this.workplace.toggleDebugger(),
  };

  /** Drawn to the edge the side bar closes, and comes back as wide as it was. */
  private readonly handlePaneResized = ([{ currentSize }]: Array<{
    currentSize: number;
  }>): void => {
    if (currentSize < narrowestSideBar) this.setState({ hasSideBar: false });
    else this.setState({ sideBarWidth: currentSize });
  };

  /** In the desktop host the key belongs to the menu. */
  private readonly handleKey = (event: KeyboardEvent): void => {
    if (!(event.ctrlKey || event.metaKey) || event.key.toLowerCase() !== "b") return;
    event.preventDefault();
    void runCommand(this.sideBarCommand, undefined);
  };

  /** A small window presses the side bar. It gets its width back when it is drawn again. */
  private readonly handleResize = (): void => this.forceUpdate();

  private readonly handleSettingsChanged = async (change?: {
    key: string;
    value: unknown;
  }): Promise<boolean> => {
    const isOfTags = change?.key === connectionBadgesKey;
    if (isOfTags) ConnectionTags.updateCache(change.value);
    // Ticks of menus, and the status area.
    this.forceUpdate();
    return isOfTags;
  };
}
