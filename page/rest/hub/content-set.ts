import { DialogHost } from "../../app";
import {
  DialogResponseClosure,
  DialogType,
  KaloDialogType,
  KaloServiceAccess,
  snakeToCamelCase,
  ui,
} from "../../base";
import type { ShellInterfaceSqlEditor } from "../../messaging";
import type { KaloContentSet } from "../../messaging/shell/kalo-records";
import { jsonLines, readJson } from "../dialogs/checks";
import type { KaloContentSetDialogResult } from "../dialogs/content-set-dialog";
import { askAndStore, report, type ShowDialog, succeeds, withStatus } from "./asking";

export interface ContentSetRequest {
  directory?: string;
  contentSet?: KaloContentSet;
  requestPath?: string;
  serviceId?: string;
}

/** The name of the project that a folder belongs to, as a path. */
function pathForFolder(directory?: string): string {
  if (!directory) return "/content";
  const project = directory.replace(/(?<=\/[^/]+)\/(build|output|out|web)$/, "");
  const name = project.slice(Math.max(project.lastIndexOf("/"), 0));
  const path = `${snakeToCamelCase(/^\/(build|output|out|web)$/.test(directory) ? "" : name)}Content`;
  return path.startsWith("/") ? path : `/${path}`;
}

export async function uploadContentSet(
  show: ShowDialog,
  backend: ShellInterfaceSqlEditor,
  { contentSet, directory, requestPath, serviceId }: ContentSetRequest,
): Promise<boolean> {
  const { kalo } = backend;
  await succeeds("Error while listing Ostra REST services: ", async () => {
    const services = await kalo.listServices();
    const request = {
      id: "kaloContentSetDialog",
      type: KaloDialogType.KaloContentSet,
      title: contentSet
        ? "Adjust the KALO Static Content Set Configuration"
        : "Enter Configuration Values for the New KALO Static Content Set",
      parameters: { services, backend },
      values: {
        directory,
        serviceId: contentSet?.serviceId ?? serviceId,
        requestPath: contentSet?.requestPath ?? requestPath ?? pathForFolder(directory),
        requiresAuth: contentSet?.requiresAuth === 1,
        enabled: contentSet?.enabled ?? KaloServiceAccess.Enabled,
        comments: contentSet?.comments ?? "",
        options: jsonLines(contentSet?.options),
        payload: { backend },
      },
    };
    await askAndStore<KaloContentSetDialogResult>(show, request, async (result) => {
      const path = await checkPath(backend, result);
      if (path !== "free") return path === "given up";
      return Boolean(contentSet) || upload(backend, result);
    });
  });
  return true;
}

async function checkPath(
  { kalo }: ShellInterfaceSqlEditor,
  { requestPath, serviceId }: KaloContentSetDialogResult,
): Promise<"free" | "used" | "given up"> {
  let state: Awaited<ReturnType<typeof checkPath>> = "used";
  await succeeds("Error while checking the KALO content set request path: ", async () => {
    if (await kalo.getServiceRequestPathAvailability(serviceId, requestPath)) {
      state = "free";
      return;
    }
    if ((await kalo.listContentSets(serviceId, requestPath)).length === 0) {
      const message = `The request path ${requestPath} is already used on this service.`;
      void ui.showErrorMessage(message);
      return;
    }
    const { closure } = await DialogHost.showDialog({
      id: "kaloContentSetPathConfirmation",
      type: DialogType.Confirm,
      parameters: {
        title: "Confirmation",
        prompt: `The request path ${requestPath} is already used by another static content set. Do you want to replace the existing one?`,
        accept: "Yes",
        refuse: "No",
        default: "No",
      },
    });
    state = closure === DialogResponseClosure.Accept ? "free" : "given up";
    if (state === "given up") void ui.showInformationMessage("Cancelled the upload.");
  });
  return state;
}

async function upload(
  { kalo }: ShellInterfaceSqlEditor,
  result: KaloContentSetDialogResult,
): Promise<boolean> {
  const { comments, directory, enabled, ignoreList, requestPath, requiresAuth, serviceId } = result;
  let count: number | undefined;
  return succeeds("Error while adding KALO content set: ", async () => {
    await withStatus("Starting to load static content set ...", () => {
      const loaded: Promise<unknown> = kalo.addContentSet(
        ...([directory, requestPath, requiresAuth, readJson(result.options), serviceId] as const),
        ...([comments, enabled, true, ignoreList] as const),
        ({ result: news }) => {
          const { info, numberOfFilesUploaded } = (news ?? {}) as {
            info?: string;
            numberOfFilesUploaded?: number;
          };
          if (info) ui.setStatusBarMessage(`$(loading~spin) ${info}`, loaded);
          else count = numberOfFilesUploaded;
          return true;
        },
      );
      return loaded;
    });
    if (count === undefined) return;
    const files = `${count} file${count > 1 ? "s" : ""}`;
    report(`The KALO static content set has been added successfully. ${files} have been uploaded`);
  });
}
