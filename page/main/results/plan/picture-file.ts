import { isDesktopHost, saveBlob } from "../../../base";
import { requisitions } from "../../../messaging";
import type { ImageResult } from "../result-set";

declare module "../../../messaging/hub-events" {
  interface HubEvents {
    /** The host asks where to, and writes the file. */
    saveFile: {
      title: string;
      saveLabel: string;
      default: string;
      filters: Record<string, string[]>;
      content: string;
      encoding: "utf8" | "base64";
    };
  }
}

interface PictureFile {
  name: string;
  extension: string;
  mimeType: string;
  content: string;
  encoding: "utf8" | "base64";
}

const extensions: Record<string, string> = {
  "image/svg+xml": "svg",
  "image/png": "png",
  "image/jpeg": "jpg",
  "image/gif": "gif",
  "image/webp": "webp",
};

/** What a picture is as a file. */
export function pictureFile(image: ImageResult, setCaption?: string): PictureFile {
  const [, type, isBase64, payload] =
    /^data:([^;,]*)(;base64)?,(.*)$/is.exec(image.data) ?? ([] as undefined[]);
  const mimeType = type || image.mimeType;
  const extension = extensions[mimeType.split(";")[0].trim().toLowerCase()] ?? "img";
  const caption = image.caption ?? setCaption ?? "";
  const words = caption.toLowerCase().match(/[a-z\d]+/g) ?? ["visual-explain"];
  return {
    name: `${words.join("-")}.${extension}`,
    extension,
    mimeType,
    content:
      payload === undefined || isBase64 ? (payload ?? image.data) : decodeURIComponent(payload),
    encoding: isBase64 ? "base64" : "utf8",
  };
}

export function savePicture(image: ImageResult, setCaption?: string): void {
  const { content, encoding, extension, mimeType, name } = pictureFile(image, setCaption);
  if (isDesktopHost()) {
    requisitions.executeRemote("saveFile", {
      title: "Save Rendered Image",
      saveLabel: "Save",
      default: name,
      filters: { "Image Files": [extension], "All Files": ["*"] },
      content,
      encoding,
    });
    return;
  }
  const bytes = Uint8Array.from(atob(encoding === "base64" ? content : ""), (byte) =>
    byte.charCodeAt(0),
  );
  saveBlob(new Blob([encoding === "base64" ? bytes : content], { type: mimeType }), name);
}
