import type { FilePart } from "./file-part";

/** As in "1.5 KB". Megabytes are the largest unit. */
export function sizeText(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  if (bytes < 1024 ** 2) return `${(bytes / 1024).toFixed(1)} KB`;
  return `${(bytes / 1024 ** 2).toFixed(1)} MB`;
}

export function partText({ offset, size = 0 }: FilePart): string {
  return offset > 0
    ? `Showing last ${sizeText(size - offset)} of ${sizeText(size)}`
    : `${sizeText(size)} loaded`;
}
