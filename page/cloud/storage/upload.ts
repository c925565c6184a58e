import { pluralize, ui } from "../../base";
import { cloudErrorText } from "../../messaging/service-error";
import type { TarnpoolState } from "../tarnpool/tarnpool-state";
import type { StorageItem } from "./storage-items";

/** A local file that is to be uploaded. */
export interface UploadFile {
  path: string;
  sent: number;
  /** Known from the first report on. */
  size?: number;
  isComplete: boolean;
  error?: string;
}

/** What the backend tells of a file: the bytes sent since its last report, or what went wrong. */
export interface UploadReport {
  filePath?: string;
  totalFileSize?: number;
  bytesUploaded?: number;
  error?: string;
}

export const newFile = (path: string): UploadFile => ({ path, sent: 0, isComplete: false });

/** The host may name a file by its address, which stands in percent escapes. */
export function pathOf(file: string): string {
  return file.startsWith("file://") ? decodeURIComponent(file.slice("file://".length)) : file;
}

/** A file that is listed twice is sent once, and both lines tell how far it is. */
export function withReport(files: readonly UploadFile[], report: UploadReport): UploadFile[] {
  const { bytesUploaded, error, filePath, totalFileSize: size } = report;
  return files.map((file) => {
    if (file.path !== filePath) return file;
    // Nothing is to be sent of an empty file.
    if (size === undefined || bytesUploaded === undefined) return { ...file, error };
    const sent = Math.min(file.sent + bytesUploaded, size);
    return { ...file, size, sent, isComplete: sent === size };
  });
}

/** How the place begins that the user has chosen: a bucket, or a folder in one. */
export function targetPath(target: StorageItem | undefined): string {
  return target ? `${target.bucketName}/${target.name}` : "";
}

/** What is typed behind the target's path names a folder, even without its last stroke. */
export function asFolder(path: string): string {
  return path === "" || path.endsWith("/") ? path : `${path}/`;
}

/** So many reports come that drawing each would take longer than the upload. */
const timeBetweenDrawings = 50;

export async function uploadFiles(state: TarnpoolState): Promise<void> {
  const { addedPath, profile, target, upload } = state.view;
  if (!profile || !target || upload === "running" || state.view.files.length === 0) return;
  const files = state.view.files.map(({ path }) => newFile(path));
  const paths = [...new Set(files.map(({ path }) => path))];
  state.change({ files, upload: "running" });

  let errors = 0;
  let reports: UploadReport[] = [];
  const show = () => {
    if (reports.length > 0) state.change({ files: reports.reduce(withReport, state.view.files) });
    reports = [];
  };
  const drawing = setInterval(show, timeBetweenDrawings);
  try {
    await state.backend.quor.createVeskBucketObjects(
      profile.profile,
      paths,
      target.name + asFolder(addedPath),
      target.bucketName,
      target.compartmentId,
      true,
      ({ result }) => {
        const { data } = (result ?? {}) as { data?: UploadReport };
        if (!data?.filePath) return false;
        if (data.bytesUploaded === undefined) errors++;
        reports.push(data);
        return true;
      },
    );
    if (errors === 0) void ui.showInformationMessage("The files have been uploaded successfully.");
    else {
      void ui.showErrorMessage(
        `${pluralize("error", errors)} occurred during upload. Please check the file list.`,
      );
    }
  } catch (error) {
    void ui.showErrorMessage(`Failed to upload the files: ${cloudErrorText(error)}`);
  } finally {
    clearInterval(drawing);
    show();
    state.change({ upload: "done" });
    await state.storage.reload(target.thing);
  }
}
