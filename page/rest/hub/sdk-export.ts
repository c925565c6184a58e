import { type ConnectionDetails, connectionUriText, KaloDialogType, ui } from "../../base";
import { ShellInterface, type ShellInterfaceSqlEditor, webSession } from "../../messaging";
import type { KaloSdkExportDialogResult } from "../dialogs/sdk-export-dialog";
import { serviceAddress } from "../service-address";
import { askAndStore, type ShowDialog, succeeds, withStatus } from "./asking";

/** The file with the base of web apps, by the name that the backend knows. */
const appBaseClass = "kalo-base-app.tsx";

export interface SdkExportRequest {
  serviceId: string;
  connectionId: number;
  connectionDetails?: ConnectionDetails;
  directory?: string;
}

export async function exportSdk(
  show: ShowDialog,
  { kalo }: ShellInterfaceSqlEditor,
  { connectionDetails, connectionId, directory, serviceId }: SdkExportRequest,
): Promise<boolean> {
  const connection =
    connectionDetails ??
    (await ShellInterface.dbConnections.getDbConnection(connectionId, webSession.currentProfileId));
  if (!connection) return false;
  const failure = "Error while exporting the REST Service SDK Files: ";
  await succeeds(failure, async () => {
    const service = await kalo.getService(serviceId);
    const stored = directory ? await kalo.getSdkOptions(directory) : undefined;
    const address = /^http/i.test(service.hostCtx) ? service.hostCtx : service.urlContextRoot;
    const request = {
      id: "kaloSdkExportDialog",
      type: KaloDialogType.KaloSdkExport,
      title: `Export KALO SDK Files for ${service.fullServicePath}`,
      parameters: {
        serviceName: service.hostCtx,
        languages: ["TypeScript", "Python", "Swift"],
        appBaseClasses: [{ language: "TypeScript", appBaseClasses: [appBaseClass] }],
      },
      values: {
        directory,
        serviceUrl: stored?.serviceUrl ?? serviceAddress(address, connectionId),
        serviceId,
        sdkLanguage: stored?.sdkLanguage ?? "TypeScript",
        addAppBaseClass: stored?.addAppBaseClass,
        header: stored?.header,
      },
    };
    const dbConnectionUri = connectionUriText(connection);
    await askAndStore<KaloSdkExportDialogResult>(
      show,
      request,
      ({ directory: folder = "", ...options }) =>
        succeeds(failure, async () => {
          const { missingModule } = await withStatus("Exporting KALO SDK Files ...", () =>
            kalo.dumpSdkServiceFiles(folder, { ...options, dbConnectionUri }),
          );
          void ui.showInformationMessage("KALO SDK Files exported successfully.");
          if (!missingModule) return;
          void ui.showWarningMessage(
            `The exported code needs the module ${missingModule}, which is not part of the export.`,
          );
        }),
    );
  });
  return true;
}
