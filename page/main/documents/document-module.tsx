import { Component, type ReactNode } from "react";
import {
  answerCloseRequest,
  DocumentContext,
  type DocumentModels,
  documentIcons,
  EntityType,
  languageIcons,
  ShellTaskDataModel,
} from "../../app";
import { hostCommands } from "../../app/commands/commands";
import { runTask } from "../../app/tasks/tasks";
import { Lifetime, ui } from "../../base";
import {
  Button,
  type EditorLanguage,
  Icon,
  IconGlyph,
  Orientation,
  SplitContainer,
  Tabview,
} from "../../controls";
import { desktopCommandRegistry, requisitions } from "../../messaging";
import { ConnectionBrowser } from "../connections/home/connection-browser";
import { openCurrentTables } from "../connections/opened/connection-tree";
import { ConnectionProcessor } from "../connections/storing/connection-processor";
import { ConnectionDataModel } from "../connections/tree/connection-data-model";
import type { ConnectionEntryImpl } from "../connections/tree/connection-entry";
import type { Feature } from "../feature";
import type { SideBarState } from "../side-bar/modes";
import { SideBar } from "../side-bar/side-bar";
import type { ConnectionPage, DocumentStatus, DocumentTab, ToolbarItems } from "./open-document";
import { OpenDocumentDataModel } from "./open-document-data-model";
import type { ConnectionDocumentEntry } from "./open-document-entry";
import { TitleBar } from "./title-bar";
import { Workplace } from "./workplace";
import { workplaceCommands } from "./workplace-commands";
import "./workspace.css";

declare module "../../messaging/hub-events" {
  interface HubEvents {
    showPage: { connectionId?: number };
    editorInsertText: string;
    desktopWindowDirtyStateChanged: { dirty: boolean };
  }
}

/** Draws the home screen or an open connection, with the frame around them. */
export class DocumentModule extends Component<
  { features: readonly Feature[] },
  { sideBar: SideBarState }
> {
  override state = { sideBar: {} };

  private readonly models: DocumentModels = {
    connectionsDataModel: new ConnectionDataModel(),
    documentDataModel: new OpenDocumentDataModel(),
    shellTaskDataModel: new ShellTaskDataModel(),
  };
  private readonly lifetime = new Lifetime();
  private readonly workplace = new Workplace(
    this.props.features.flatMap(({ documents = [] }) => documents),
    this.models.documentDataModel,
    () => new Promise((drawn) => this.forceUpdate(drawn)),
  );
  private isReady = false;
  private readonly opening = new Set<ConnectionEntryImpl>();

  override componentDidMount(): void {
    const { connectionsDataModel } = this.models;
    this.lifetime.own(
      () => void connectionsDataModel.closeAllConnections(),
      () => void this.workplace.end(),
      requisitions.register("openConnectionWorkspace", this.openConnectionWorkspace),
      requisitions.register("showPage", this.showPage),
      // For the document on the screen; while there is none, the event is offered again.
      requisitions.register(
        "editorInsertText",
        (text) => this.workplace.page?.active?.document.requests?.editorInsertText?.(text) ?? false,
      ),
      requisitions.register("profileLoaded", async () => {
        await connectionsDataModel.reloadConnections();
        return true;
      }),
      requisitions.register("desktopWindowCloseRequested", this.handleCloseRequested),
      desktopCommandRegistry.registerProvider(
        hostCommands(workplaceCommands, () => this.workplace),
      ),
    );
    void connectionsDataModel.initialize().then(() => {
      this.isReady = true;
    });
  }

  override componentDidUpdate(): void {
    desktopCommandRegistry.notifyHostStateChanged();
    const dirty = this.workplace.hasUnsavedDocuments;
    requisitions.executeRemote("desktopWindowDirtyStateChanged", { dirty });
  }

  override componentWillUnmount(): void {
    this.lifetime.end();
  }

  override render(): ReactNode {
    const { page } = this.workplace;
    return (
      <DocumentContext.Provider value={this.models}>
        {page ? (
          <SplitContainer
            id="mainSplitHost"
            orientation={Orientation.LeftToRight}
            panes={[
              {
                id: "sidebar",
                initialSize: 250,
                resizable: true,
                content: this.renderSideBar(page),
              },
              { id: "content", minSize: 500, stretch: true, content: this.renderPage(page) },
            ]}
          />
        ) : (
          this.renderHome()
        )}
      </DocumentContext.Provider>
    );
  }

  private renderHome(): ReactNode {
    const { connectionsDataModel: model } = this.models;
    return (
      <div className="workspaceContent">
        {this.workplace.pages.length > 0 && <TitleBar workplace={this.workplace} />}
        <ConnectionBrowser
          showToolbar={false}
          onAddConnection={(entry) => void ConnectionProcessor.addConnection(entry, model)}
          onUpdateConnection={(entry, details) =>
            void ConnectionProcessor.updateConnection(entry, details, model)
          }
          onRemoveConnection={(entry) => void ConnectionProcessor.removeConnection(entry, model)}
        />
      </div>
    );
  }

  private renderSideBar(page: ConnectionPage): ReactNode {
    return (
      <div className="desktopSidebarPane" role="region" aria-label={page?.entry.caption ?? "Home"}>
        <div className="desktopSidebarHeader" />
        <SideBar
          features={this.props.features}
          workspace={page ? "connection" : "home"}
          page={page}
          state={this.state.sideBar}
          onStateChange={(sideBar) => this.setState({ sideBar })}
          onUse={() => {}}
        />
      </div>
    );
  }

  private renderPage(page: ConnectionPage): ReactNode {
    const { active, tabs } = page;
    return (
      <div className="workspaceContent">
        <TitleBar workplace={this.workplace} />
        <Tabview
          className="dbModuleTabview"
          stretchTabs={false}
          tabBorderWidth={1}
          contentSeparatorWidth={1}
          selectedId={active?.entry.id}
          pages={tabs.map((tab) => ({
            id: tab.entry.id,
            caption: tab.entry.caption,
            icon:
              languageIcons.get(
                (tab.entry as ConnectionDocumentEntry).language as EditorLanguage,
              ) ?? documentIcons.get(tab.entry.type),
            canClose: true,
            auxiliary: closeButton(tab.document.status, () => void this.closeTab(page, tab)),
            content: tab === active && tab.document.render(noToolbarItems),
          }))}
          onSelectTab={(id) =>
            void this.workplace.select(
              page,
              tabs.find(({ entry }) => entry.id === id),
            )
          }
        />
      </div>
    );
  }

  private showPage = async ({ connectionId }: { connectionId?: number }): Promise<boolean> => {
    if (!this.isReady) return false;
    if (connectionId === undefined) return this.workplace.select();
    const { connectionsDataModel } = this.models;
    const connection = await connectionsDataModel.findConnectionEntryById(connectionId);
    return connection ? this.openConnectionWorkspace({ connection }) : false;
  };

  /** False offers the event again: the catalogue is still being read. */
  private openConnectionWorkspace = async ({
    connection,
  }: {
    connection: ConnectionEntryImpl;
  }): Promise<boolean> => {
    if (!this.isReady) return false;
    // The tile can be clicked again while it opens.
    if (this.opening.has(connection)) return true;
    this.opening.add(connection);
    // Each opening gets an entry, and so a backend session, of its own.
    const entry = this.models.connectionsDataModel.createConnectionEntry(connection.details);
    await runTask(entry.caption, async () => {
      // False when the user gave no password.
      if (!(await entry.initialize())) return;
      await openCurrentTables(entry);
      await this.workplace.openPage(entry, [EntityType.Script, EntityType.Notebook]);
    });
    this.opening.delete(connection);
    return true;
  };

  private async closeTab(page: ConnectionPage, tab: DocumentTab): Promise<void> {
    if (await this.workplace.canCloseTab(tab)) await this.workplace.closeTab(page, tab);
  }

  private handleCloseRequested = (request: unknown): Promise<boolean> =>
    answerCloseRequest(request, async () => {
      if (!this.workplace.hasUnsavedDocuments) return true;
      const question =
        "There are unsaved documents. Do you want to discard them and close the window?";
      return (await ui.confirm(question, "Discard", "Cancel")) === "Discard";
    });
}

const noToolbarItems: ToolbarItems = { navigation: [], execution: [], editor: [], auxiliary: [] };

function closeButton(status: DocumentStatus | undefined, close: () => void) {
  const { isBusy, isDirty } = status ?? {};
  return (
    <Button
      round
      tabIndex={-1}
      className={`closeButton ${isDirty ? "dirty" : ""} ${isBusy ? "executing" : ""}`}
      data-tooltip="Close"
      onClick={close}
    >
      {isBusy ? (
        <Icon className="closeSpinner codicon-modifier-spin" src={IconGlyph.Loading} />
      ) : (
        <span className="closeIconStack">
          {isDirty && <Icon className="dirtyIndicator" src={IconGlyph.CircleFilled} />}
          <Icon className="closeIcon" src={IconGlyph.Close} />
        </span>
      )}
    </Button>
  );
}
