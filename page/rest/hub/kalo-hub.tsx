import { type ConnectionDetails, KaloDialogType } from "../../base";
import { DialogHub, type DialogTypes } from "../../controls";
import type { ConnectionEntry } from "../../main/connections/tree/cdm-entry";
import type {
  KaloAuthApp,
  KaloContentSet,
  KaloDbObject,
  KaloSchema,
  KaloService,
  KaloUser,
} from "../../messaging/shell/kalo-records";
import { KaloAuthenticationAppDialog } from "../dialogs/auth-app-dialog";
import { KaloConfigurationDialog } from "../dialogs/configuration-dialog";
import { KaloContentSetDialog } from "../dialogs/content-set-dialog";
import { KaloDbObjectDialog } from "../dialogs/db-object-dialog";
import { KaloSchemaDialog } from "../dialogs/schema-dialog";
import { KaloSdkExportDialog } from "../dialogs/sdk-export-dialog";
import { KaloServiceDialog } from "../dialogs/service-dialog";
import { KaloUserDialog } from "../dialogs/user-dialog";
import { editAuthApp } from "./auth-app";
import { configure } from "./configuration";
import { uploadContentSet } from "./content-set";
import { editDbObject } from "./db-object";
import type { Backend } from "./events";
import { editSchema } from "./schema";
import { exportSdk } from "./sdk-export";
import { editService } from "./service";
import { editUser } from "./user";

/** Opens the dialogs of REST services, and stores what is entered there. */
export class KaloHub extends DialogHub<KaloDialogType> {
  protected readonly dialogTypes: DialogTypes<KaloDialogType> = [
    [KaloDialogType.KaloConfiguration, KaloConfigurationDialog],
    [KaloDialogType.KaloService, KaloServiceDialog],
    [KaloDialogType.KaloSchema, KaloSchemaDialog],
    [KaloDialogType.KaloDbObject, KaloDbObjectDialog],
    [KaloDialogType.KaloContentSet, KaloContentSetDialog],
    [KaloDialogType.KaloAuthenticationApp, KaloAuthenticationAppDialog],
    [KaloDialogType.KaloUser, KaloUserDialog],
    [KaloDialogType.KaloSdkExport, KaloSdkExportDialog],
  ];

  showKaloConfigurationDialog(connection: ConnectionEntry): Promise<boolean> {
    return configure(this.showDialog, connection);
  }

  showKaloServiceDialog(backend: Backend, service?: KaloService): Promise<boolean> {
    return editService(this.showDialog, backend, service);
  }

  /** Resolves with the id of the chosen service, or an empty text when nothing was stored. */
  showKaloSchemaDialog(
    backend: Backend,
    schemaName?: string,
    schema?: KaloSchema,
  ): Promise<string> {
    return editSchema(this.showDialog, backend, schemaName, schema);
  }

  showKaloAuthAppDialog(
    backend: Backend,
    app?: KaloAuthApp,
    service?: KaloService,
  ): Promise<boolean> {
    return editAuthApp(this.showDialog, backend, app, service);
  }

  showKaloUserDialog(backend: Backend, app: KaloAuthApp, user?: KaloUser): Promise<boolean> {
    return editUser(this.showDialog, backend, app, user);
  }

  showKaloDbObjectDialog(
    backend: Backend,
    data: { dbObject: KaloDbObject; createObject: boolean },
  ): Promise<boolean> {
    return editDbObject(this.showDialog, backend, data);
  }

  showKaloContentSetDialog(
    backend: Backend,
    directory?: string,
    contentSet?: KaloContentSet,
    requestPath?: string,
    serviceId?: string,
  ): Promise<boolean> {
    const request = { directory, contentSet, requestPath, serviceId };
    return uploadContentSet(this.showDialog, backend, request);
  }

  /** False when the connection's record cannot be had. */
  showKaloSdkExportDialog(
    backend: Backend,
    serviceId: string,
    connectionId: number,
    connectionDetails?: ConnectionDetails,
    directory?: string,
  ): Promise<boolean> {
    const request = { serviceId, connectionId, connectionDetails, directory };
    return exportSdk(this.showDialog, backend, request);
  }
}
