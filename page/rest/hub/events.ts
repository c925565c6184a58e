import type { ShellInterfaceSqlEditor } from "../../messaging";
import type {
  KaloAuthApp,
  KaloDbObject,
  KaloSchema,
  KaloService,
  KaloUser,
} from "../../messaging/shell/kalo-records";
import type { ContentSetRequest } from "./content-set";
import type { SdkExportRequest } from "./sdk-export";

declare module "../../messaging/hub-events" {
  /** The dialogs work with the connection on the screen. */
  interface HubEvents {
    showKaloConfigurationDialog: undefined;
    showKaloServiceDialog: KaloService | undefined;
    showKaloSchemaDialog: { schemaName?: string; schema?: KaloSchema };
    showKaloContentSetDialog: ContentSetRequest;
    showKaloAuthAppDialog: { authApp?: KaloAuthApp; service?: KaloService };
    showKaloUserDialog: { authApp: KaloAuthApp; user?: KaloUser };
    showKaloSdkExportDialog: SdkExportRequest;
    showKaloDbObjectDialog: { dbObject: KaloDbObject; createObject: boolean };

    /** The code that notebooks use a REST service with is to be made anew. */
    refreshKaloServiceSdk: undefined;
    /** To the host: services have come or gone. */
    updateKaloRoot: { connectionId: number; folderPath: string };
  }
}

export type Backend = ShellInterfaceSqlEditor;
