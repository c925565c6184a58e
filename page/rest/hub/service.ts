import { KaloDialogType, ui } from "../../base";
import { requisitions, type ShellInterfaceSqlEditor } from "../../messaging";
import type { KaloService } from "../../messaging/shell/kalo-records";
import { jsonLines, readJson } from "../dialogs/checks";
import type { KaloServiceDialogResult } from "../dialogs/service-dialog";
import { askAndStore, changesOf, renew, type ShowDialog, succeeds } from "./asking";

const newServiceOptions = {
  headers: {
    "Access-Control-Allow-Credentials": "true",
    "Access-Control-Allow-Headers":
      "Content-Type, Authorization, X-Requested-With, Origin, X-Auth-Token",
    "Access-Control-Allow-Methods": "GET, POST, PUT, DELETE, OPTIONS",
  },
  http: { allowedOrigin: "auto" },
  logging: {
    exceptions: true,
    request: { body: true, headers: true },
    response: { body: true, headers: true },
  },
  returnInternalErrorDetails: true,
  includeLinksInResults: false,
};

export async function editService(
  show: ShowDialog,
  backend: ShellInterfaceSqlEditor,
  service?: KaloService,
): Promise<boolean> {
  const { kalo } = backend;
  const failure = `Error while ${service ? "updating" : "adding"} Ostra REST service: `;
  await succeeds(failure, async () => {
    await renew(service, () => kalo.listServices());
    const authVendors = await kalo.getAuthVendors();
    const authApps = await kalo.listAuthApps();
    const linkedAuthApps = service && (await kalo.listAuthApps(service.id));
    const request = {
      id: "kaloServiceDialog",
      type: KaloDialogType.KaloService,
      title: service
        ? "Adjust the REST Service Configuration"
        : "Enter Configuration Values for the New REST Service",
      parameters: { init: !service, protocols: ["HTTPS"], authVendors, authApps, linkedAuthApps },
      values: startValues(service),
    };
    const formerApps = (linkedAuthApps ?? []).map(({ id = "" }) => id);
    await askAndStore<KaloServiceDialogResult>(show, request, (result) =>
      succeeds(failure, () =>
        service ? update(backend, service, result, formerApps) : add(backend, result),
      ),
    );
  });
  return true;
}

function startValues(service: Partial<KaloService> = {}) {
  const isNew = service.id === undefined;
  return {
    serviceId: service.id ?? 0,
    servicePath: service.urlContextRoot ?? "/myService",
    name: service.name ?? "MyService",
    hostName: service.urlHostName,
    protocols: service.urlProtocol ?? ["HTTPS"],
    isCurrent: isNew || service.isCurrent === 1,
    enabled: isNew || service.enabled === 1,
    published: service.published === 1,
    comments: service.comments ?? "",
    options: jsonLines(isNew ? newServiceOptions : service.options),
    authPath: service.authPath ?? "/authentication",
    authCompletedUrlValidation: service.authCompletedUrlValidation ?? "",
    authCompletedUrl: service.authCompletedUrl ?? "",
    authCompletedPageContent: service.authCompletedPageContent ?? "",
    metadata: jsonLines(service.metadata),
  };
}

async function update(
  { kalo }: ShellInterfaceSqlEditor,
  service: KaloService,
  result: KaloServiceDialogResult,
  formerApps: string[],
): Promise<void> {
  const { id, urlContextRoot, urlHostName } = service;
  const { isCurrent, linkedAuthAppIds, protocols, servicePath, ...fields } = result;
  const record = {
    ...fields,
    urlContextRoot: servicePath,
    urlProtocol: protocols,
    options: readJson(result.options),
    metadata: readJson(result.metadata),
  };
  await kalo.updateService(id, urlContextRoot, urlHostName, changesOf(record, service));
  for (const app of formerApps) {
    if (!linkedAuthAppIds.includes(app)) await kalo.unlinkAuthAppFromService(app, id);
  }
  for (const app of linkedAuthAppIds) {
    if (!formerApps.includes(app)) await kalo.linkAuthAppToService(app, id);
  }
  if (isCurrent && !service.isCurrent) await kalo.setCurrentService(id);
  void ui.showInformationMessage("The KALO service has been successfully updated.");
}

async function add(
  { kalo }: ShellInterfaceSqlEditor,
  result: KaloServiceDialogResult,
): Promise<void> {
  const { id } = await kalo.addService(
    result.servicePath,
    result.name,
    result.protocols,
    "",
    result.comments,
    Number(result.enabled),
    readJson(result.options),
    result.authPath,
    result.authCompletedUrl,
    result.authCompletedUrlValidation,
    result.authCompletedPageContent,
    readJson(result.metadata) ?? undefined,
    result.published,
  );
  if (result.isCurrent) {
    await kalo.setCurrentService(id);
    void requisitions.execute("refreshKaloServiceSdk", undefined);
  }
  for (const app of result.linkedAuthAppIds) await kalo.linkAuthAppToService(app, id);
  void ui.showInformationMessage("The KALO service has been created.");
}
