import type { ConnectionDetails } from "../../base";
import type { ConnectionEntry } from "../../main/connections/tree/cdm-entry";
import type { ShellInterfaceSqlEditor } from "../../messaging";
import type {
  KaloAuthApp,
  KaloContentSet,
  KaloDbObject,
  KaloSchema,
  KaloService,
  KaloUser,
} from "../../messaging/shell/kalo-records";

type Backend = ShellInterfaceSqlEditor;

/** Opens the dialogs of REST services and stores what is entered there. */
export interface KaloDialogs {
  showKaloConfigurationDialog(connection: ConnectionEntry): Promise<boolean>;
  showKaloServiceDialog(backend: Backend, service?: KaloService): Promise<boolean>;
  showKaloAuthAppDialog(
    backend: Backend,
    authApp?: KaloAuthApp,
    service?: KaloService,
  ): Promise<boolean>;
  /** Resolves with the id of the chosen service, or an empty text when nothing was stored. */
  showKaloSchemaDialog(backend: Backend, schemaName?: string, schema?: KaloSchema): Promise<string>;
  showKaloDbObjectDialog(
    backend: Backend,
    data: { dbObject: KaloDbObject; createObject: boolean },
  ): Promise<boolean>;
  showKaloUserDialog(backend: Backend, authApp: KaloAuthApp, user?: KaloUser): Promise<boolean>;
  showKaloContentSetDialog(
    backend: Backend,
    directory?: string,
    contentSet?: KaloContentSet,
    requestPath?: string,
    serviceId?: string,
  ): Promise<boolean>;
  /** False when the connection's record cannot be had. */
  showKaloSdkExportDialog(
    backend: Backend,
    serviceId: string,
    connectionId: number,
    connectionDetails?: ConnectionDetails,
    directory?: string,
  ): Promise<boolean>;
}

/** Loads the dialogs; set while they have a place on the page. */
export const kaloDialogs: { load?(): Promise<KaloDialogs> } = {};

export async function withDialogs<Result>(
  work: (dialogs: KaloDialogs) => Promise<Result>,
): Promise<Result | undefined> {
  const dialogs = await kaloDialogs.load?.();
  return dialogs && work(dialogs);
}
