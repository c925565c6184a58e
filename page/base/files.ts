/** Choosing, reading and saving files in the page, without the dialogs of the desktop host. */

/** Opens the browser's file picker; resolves with nothing when the user cancels. */
export function selectFile(accepted: string[], multiple: boolean): Promise<File[] | undefined> {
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

/** Offers data as a download. */
export function saveBlob(data: Blob, fileName: string): void {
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
}

export function saveTextAsFile(text: string, fileName: string): void {
  saveBlob(new Blob([text], { type: "text/plain" }), fileName);
}

export function saveArrayBufferAsFile(bytes: ArrayBuffer, fileName: string): void {
  saveBlob(new Blob([bytes], { type: "application/octet-stream" }), fileName);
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
