import { Component, createRef, type ReactNode } from "react";
import { reloadLoaded } from "../app/entries/reloading";
import { Lifetime } from "../base";
import type { CdmEntry } from "../main/connections/tree/cdm-entry";
import type { ConnectionDataModel } from "../main/connections/tree/connection-data-model";
import type { ConnectionPage } from "../main/documents/open-document";
import type { DialogsProperties } from "../main/feature";
import { requisitions } from "../messaging";
import type { Backend } from "./hub/events";
import { kaloDialogs } from "./hub/kalo-dialogs";
import type { KaloHub } from "./hub/kalo-hub";

/** Scripts open these dialogs, too. The tree doesn't hear of what they change. */
async function showChanges({ connection }: ConnectionPage): Promise<void> {
  // The page has an entry of its own, with its own session.
  const model = connection.accessManager as ConnectionDataModel;
  const root = (await model.findConnectionEntryById(connection.details.id))?.kaloEntry;
  if (!root?.state.expandedOnce) return;
  await reloadLoaded<CdmEntry>(root);
  model.notifySubscribers([{ action: "update", entry: root }]);
}

/** The place of the dialogs for REST services. Their code comes with the first request. */
export class RestDialogs extends Component<DialogsProperties, { Hub?: typeof KaloHub }> {
  override state: { Hub?: typeof KaloHub } = {};

  private readonly hubRef = createRef<KaloHub>();
  private readonly lifetime = new Lifetime();

  override componentDidMount(): void {
    kaloDialogs.load = this.load;
    this.lifetime.own(
      () => {
        kaloDialogs.load = undefined;
      },
      requisitions.registerAll({
        showKaloConfigurationDialog: () =>
          this.changeServices((hub, page) => hub.showKaloConfigurationDialog(page.connection)),
        showKaloServiceDialog: (service) =>
          this.changeServices((hub, { connection }) =>
            hub.showKaloServiceDialog(connection.backend, service),
          ),
        showKaloSchemaDialog: ({ schema, schemaName }) =>
          this.use(async (hub, backend) => {
            await hub.showKaloSchemaDialog(backend, schemaName, schema);
            return true;
          }),
        showKaloContentSetDialog: ({ contentSet, directory, requestPath, serviceId }) =>
          this.use((hub, backend) =>
            hub.showKaloContentSetDialog(backend, directory, contentSet, requestPath, serviceId),
          ),
        showKaloAuthAppDialog: ({ authApp, service }) =>
          this.use((hub, backend) => hub.showKaloAuthAppDialog(backend, authApp, service)),
        showKaloUserDialog: ({ authApp, user }) =>
          this.use((hub, backend) => hub.showKaloUserDialog(backend, authApp, user)),
        showKaloSdkExportDialog: (request) =>
          this.use((hub, backend) => {
            const { connectionDetails, connectionId, directory, serviceId } = request;
            return hub.showKaloSdkExportDialog(
              ...([backend, serviceId, connectionId, connectionDetails, directory] as const),
            );
          }),
        showKaloDbObjectDialog: (data) =>
          this.use((hub, backend) => hub.showKaloDbObjectDialog(backend, data)),
      }),
    );
  }

  override componentWillUnmount(): void {
    this.lifetime.end();
  }

  override render(): ReactNode {
    const { Hub } = this.state;
    return Hub && <Hub ref={this.hubRef} {...this.props} />;
  }

  private readonly load = async (): Promise<KaloHub> => {
    if (!this.state.Hub) {
      const { KaloHub: Hub } = await import("./hub/kalo-hub");
      await new Promise<void>((drawn) => this.setState({ Hub }, drawn));
    }
    return this.hubRef.current!;
  };

  private async use(work: (hub: KaloHub, backend: Backend) => Promise<boolean>): Promise<boolean> {
    const { page } = this.props;
    if (!page) return false;
    const isDone = await work(await this.load(), page.connection.backend);
    await showChanges(page);
    return isDone;
  }

  /** The trees of the connection show the services: here, and in the host. */
  private async changeServices(
    work: (hub: KaloHub, page: ConnectionPage) => Promise<boolean>,
  ): Promise<boolean> {
    const { page } = this.props;
    if (!page || !(await work(await this.load(), page))) return false;
    await showChanges(page);
    const { folderPath, id } = page.connection.details;
    requisitions.executeRemote("updateKaloRoot", { connectionId: id, folderPath });
    return true;
  }
}
