import type { ConnectionEntry } from "../../main/connections/tree/cdm-entry";
import type { ShellInterfaceSqlEditor } from "../../messaging";
import type {
  KaloAuthApp,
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
}

/** Empty as long as the dialogs are not on the page. */
export const kaloDialogs: { current?: KaloDialogs } = {};
