import type { FileViewerContent, FileViewerReadRequest } from "../../protocol/page-bridges";

/** What the viewer holds of its file: the text from `offset` to the end. */
export interface FilePart {
  content: string;
  offset: number;
  /** Of the whole file, in bytes; unknown before the first read and after a failed one. */
  size?: number;
}

export const nothingRead: FilePart = { content: "", offset: 0 };

const mostBytes = 1024 ** 2;

/** Asks for what was appended, or for the end of a file of which nothing is held. */
export function requestLatest({ size }: FilePart): FileViewerReadRequest {
  return { maxBytes: mostBytes, offset: size };
}

export function requestEarlier({ offset }: FilePart): FileViewerReadRequest {
  const start = Math.max(0, offset - mostBytes);
  return { maxBytes: offset - start, offset: start, readMode: "range" };
}

/** The host begins elsewhere than asked when the file has shrunk or grown by too much. */
export function addLatest(held: FilePart, answer: FileViewerContent): FilePart {
  const { content = "", offset = 0, size = 0 } = answer;
  return offset === held.size
    ? { content: held.content + content, offset: held.offset, size }
    : { content, offset, size };
}

/** Nothing when the file has shrunk: what is held is no longer its text. */
export function addEarlier(held: FilePart, answer: FileViewerContent): FilePart | undefined {
  const { content = "", offset = requestEarlier(held).offset ?? 0, size = 0 } = answer;
  if (held.size !== undefined && size < held.size) return undefined;
  return { content: content + held.content, offset, size: held.size };
}
