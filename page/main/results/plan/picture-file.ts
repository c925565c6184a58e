import { base64ToBytes, saveBlob } from "../../../base";
import type { ImageResult } from "../result-set";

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

export async function savePicture(image: ImageResult, setCaption?: string): Promise<void> {
  const { content, encoding, extension, mimeType, name } = pictureFile(image, setCaption);
  const bytes = encoding === "base64" ? base64ToBytes(content) : content;
  await saveBlob(new Blob([bytes], { type: mimeType }), name, {
    title: "Save Rendered Image",
    filters: { "Image Files": [extension], "All Files": ["*"] },
  });
}
