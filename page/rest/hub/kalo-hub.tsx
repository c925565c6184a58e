import { type ComponentClass, createRef, type ReactNode, type RefObject } from "react";
import {
  type ConnectionDetails,
  type DialogRequest,
  DialogResponseClosure,
  KaloDialogType,
} from "../../base";
import { type AwaitableValueEditDialog, ComponentBase } from "../../controls";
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
import type { KaloDialogs } from "./kalo-dialogs";
import { editSchema } from "./schema";
import { exportSdk } from "./sdk-export";
import { editService } from "./service";
import { editUser } from "./user";

type DialogClass = ComponentClass & (new (props: {}) => AwaitableValueEditDialog);

/** Keeps the dialogs of REST services, and stores what is entered there. */
export class KaloHub extends ComponentBase implements KaloDialogs {
  static readonly dialogTypes: ReadonlyMap<KaloDialogType, DialogClass> = new Map<
    KaloDialogType,
    DialogClass
  >([
    [KaloDialogType.KaloConfiguration, KaloConfigurationDialog],
    [KaloDialogType.KaloService, KaloServiceDialog],
    [KaloDialogType.KaloSchema, KaloSchemaDialog],
    [KaloDialogType.KaloDbObject, KaloDbObjectDialog],
    [KaloDialogType.KaloContentSet, KaloContentSetDialog],
    [KaloDialogType.KaloAuthenticationApp, KaloAuthenticationAppDialog],
    [KaloDialogType.KaloUser, KaloUserDialog],
    [KaloDialogType.KaloSdkExport, KaloSdkExportDialog],
  ]);

  private readonly dialogRefs = new Map<KaloDialogType, RefObject<AwaitableValueEditDialog | null>>(
    Array.from(KaloHub.dialogTypes.keys(), (type) => [type, createRef()]),
  );
  /** The open ones, each with what had the focus before. */
  private readonly runningDialogs = new Map<KaloDialogType, Element | null>();

  override render(): ReactNode {
    return Array.from(KaloHub.dialogTypes, ([type, KaloDialog]) => (
      <KaloDialog key={type} ref={this.dialogRefs.get(type) as RefObject<never>} />
    ));
  }

  /** A dialog that is open already answers a second request with Cancel. */
  showDialog = async (request: DialogRequest): Promise<unknown> => {
    const type = request.type as KaloDialogType;
    const dialog = this.dialogRefs.get(type)?.current;
    if (this.runningDialogs.has(type) || !dialog) return DialogResponseClosure.Cancel;
    const focused = document.activeElement;
    this.runningDialogs.set(type, focused);
    try {
      return await dialog.show(request);
    } finally {
      this.runningDialogs.delete(type);
      if (focused instanceof HTMLInputElement || focused instanceof HTMLTextAreaElement) {
        focused.focus();
      }
    }
  };

  showKaloConfigurationDialog(connection: ConnectionEntry): Promise<boolean> {
    return configure(this.showDialog, connection);
  }

  showKaloServiceDialog(backend: Backend, service?: KaloService): Promise<boolean> {
    return editService(this.showDialog, backend, service);
  }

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
