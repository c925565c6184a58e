import type { OpenFilesRequest, SaveFileRequest } from "../../protocol/page-bridges";
import { bufferToBase64 } from "./ids-and-bytes";
import { ui } from "./ui";
import { errorText } from "./values";

/**
 * Choosing, reading and saving files: in the dialogs of the desktop host, or by the means of a browser
 * where the page has no host.
 */
const fileDialogs = () => {
  const bridge = typeof window === "undefined" ? undefined : window.hostBridge;
  return typeof bridge?.openFiles === "function" ? bridge : undefined;
};

/** Lets the user choose files by their endings, such as ".json". Resolves with nothing when they cancel. */
export async function selectFile(
  accepted: string[],
  multiple: boolean,
): Promise<File[] | undefined> {
  const dialogs = fileDialogs();
  if (!dialogs) return pickFile(accepted, multiple);
  const request: OpenFilesRequest = { canSelectMany: multiple };
  if (accepted.length > 0) {
    const extensions = accepted.map((ending) => ending.slice(1));
    request.filters = { [extensions.join(", ").toUpperCase()]: extensions, "All Files": ["*"] };
  }
  const files = await orTell(dialogs.openFiles(request));
  return files?.length ? files.map(({ content, path }) => new File([content], path)) : undefined;
}

/**
 * Saves data where the user wants it. Resolves with the place, or with nothing when they cancel or have
 * been told why it could not be saved.
 */
export async function saveBlob(
  data: Blob,
  fileName: string,
  dialog: Pick<SaveFileRequest, "filters" | "title"> = {},
): Promise<string | undefined> {
  const dialogs = fileDialogs();
  if (!dialogs) return download(data, fileName);
  const content = bufferToBase64(await data.arrayBuffer());
  const request = { ...dialog, default: fileName, content, encoding: "base64" } as const;
  return (await orTell(dialogs.saveFile(request))) ?? undefined;
}

export function saveTextAsFile(text: string, fileName: string): Promise<string | undefined> {
  return saveBlob(new Blob([text], { type: "text/plain" }), fileName);
}

export function saveArrayBufferAsFile(
  bytes: ArrayBuffer,
  fileName: string,
): Promise<string | undefined> {
  return saveBlob(new Blob([bytes], { type: "application/octet-stream" }), fileName);
}

function orTell<Answer>(answer: Promise<Answer>): Promise<Answer | undefined> {
  return answer.catch((error) => {
    void ui.showErrorMessage(errorText(error));
    return undefined;
  });
}

function pickFile(accepted: string[], multiple: boolean): Promise<File[] | undefined> {
  return new Promise((resolve) => {
    const input = document.createElement("input");
    input.type = "file";
    input.id = "fileSelect";
    input.accept = accepted.join(",");
    input.multiple = multiple;
    input.style.display = "none";
    input.addEventListener("change", () => {
      input.remove();
      resolve(input.files ? Array.from(input.files) : undefined);
    });
    input.addEventListener("cancel", () => {
      input.remove();
      resolve(undefined);
    });
    document.body.append(input);
    input.click();
  });
}

function download(data: Blob, fileName: string): string {
  const link = document.createElement("a");
  link.href = URL.createObjectURL(data);
  link.download = fileName;
  link.style.display = "none";
  document.body.append(link);
  link.click();
  // The browser reads the address only after the click has been handled.
  setTimeout(() => {
    URL.revokeObjectURL(link.href);
    link.remove();
  }, 100);
  return fileName;
}

export function loadFileAsText(file: Blob): Promise<string> {
  return file.text();
}

export function loadFileBinary(file: Blob): Promise<ArrayBuffer> {
  return file.arrayBuffer();
}

/** The last part of a path, without the extension when it ends with it. */
export function baseFileName(path: string, extension = ""): string {
  const name = path.slice(Math.max(path.lastIndexOf("/"), path.lastIndexOf("\\")) + 1);
  return extension !== "" && name.endsWith(extension) ? name.slice(0, -extension.length) : name;
}
