import { Component, type ReactNode } from "react";
import { DocumentContext, type DocumentModels, ShellTaskDataModel } from "../../../app";
import { Lifetime } from "../../../base";
import { Container } from "../../../controls";
import { requisitions } from "../../../messaging";
import { OpenDocumentDataModel } from "../../documents";
import { ConnectionBrowser } from "../home/connection-browser";
import { ConnectionProcessor } from "../storing/connection-processor";
import { ConnectionDataModel } from "../tree/connection-data-model";
import type { ConnectionEntryImpl } from "../tree/connection-entry";
import { OpenedConnection } from "./opened-connection";
import "./connections-page.css";

interface ConnectionsPageState {
  opened: ConnectionEntryImpl[];
}

/**
 * The home screen, with the trees of the open connections beside it: what the main window shows until
 * connections open in workspaces.
 */
export class ConnectionsPage extends Component<{}, ConnectionsPageState> {
  override state: ConnectionsPageState = { opened: [] };

  private readonly lifetime = new Lifetime();
  private readonly model = new ConnectionDataModel();
  private readonly models: DocumentModels = {
    connectionsDataModel: this.model,
    documentDataModel: new OpenDocumentDataModel(),
    shellTaskDataModel: new ShellTaskDataModel(),
  };

  override componentDidMount(): void {
    const { openConnection: openConnectionWorkspace, profileLoaded } = this;
    this.lifetime.own(
      () => void this.model.closeAllConnections(),
      requisitions.registerAll({ openConnectionWorkspace, profileLoaded }),
    );
    void this.model.initialize();
  }

  override componentWillUnmount(): void {
    this.lifetime.end();
  }

  override render(): ReactNode {
    const { model } = this;
    return (
      <DocumentContext.Provider value={this.models}>
        <Container className="connectionsPage" fixedScrollbars={false}>
          <ConnectionBrowser
            showToolbar={false}
            onAddConnection={(entry) => void ConnectionProcessor.addConnection(entry, model)}
            onUpdateConnection={(entry, details) =>
              void ConnectionProcessor.updateConnection(entry, details, model)
            }
            onRemoveConnection={(entry) => void ConnectionProcessor.removeConnection(entry, model)}
          />
          {this.state.opened.map((entry) => (
            <OpenedConnection
              key={entry.id}
              entry={entry}
              model={model}
              onClose={this.closeConnection}
            />
          ))}
        </Container>
      </DocumentContext.Provider>
    );
  }

  /** Each opening gets an entry, and so a backend session, of its own. */
  private openConnection = async ({
    connection,
  }: {
    connection: ConnectionEntryImpl;
  }): Promise<boolean> => {
    const entry = this.model.createConnectionEntry(connection.details);
    this.setState(({ opened }) => ({ opened: [...opened, entry] }));
    return true;
  };

  private closeConnection = (closed: ConnectionEntryImpl): void => {
    this.setState(({ opened }) => ({ opened: opened.filter((entry) => entry !== closed) }));
  };

  private profileLoaded = async (): Promise<boolean> => {
    await this.model.reloadConnections();
    return true;
  };
}
