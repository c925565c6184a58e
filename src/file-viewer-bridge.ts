import type { FileViewerBridge, FileViewerContent } from "../protocol/page-bridges";
import type { BridgePort } from "../windowing";
import { channels } from "./channels";

// Runs in the file viewer's page before its own scripts: it can read its one file, no more.

declare const port: BridgePort;

const fileViewer: FileViewerBridge = {
  read: (request) => port.request(channels.fileViewerRead, request) as Promise<FileViewerContent>,
  browse: () => port.request(channels.fileViewerBrowse),
};

Object.defineProperty(globalThis, "fileViewer", {
  value: Object.freeze(fileViewer),
  enumerable: true,
});
