/** The message channels between a page bridge and the host. */
export const channels = {
  hostMessageFromPage: "host-message-from-page",
  hostMessageToPage: "host-message-to-page",
  showNativeMenu: "show-native-menu",
  closeNativeMenu: "close-native-menu",
  nativeMenuEvent: "native-menu-event",
  canStartMigrationAssistant: "can-start-migration-assistant",
  openFiles: "open-files",
  saveFile: "save-file",
  fileViewerRead: "file-viewer-read",
  fileViewerBrowse: "file-viewer-browse",
  backendConnect: "backend-connect",
  backendDisconnect: "backend-disconnect",
  backendSend: "backend-send",
  backendMessage: "backend-message",
  backendClose: "backend-close",
  backendError: "backend-error",
} as const;

/**
 * The union of the values, such as "backend-message", not of the keys. It depends on `as const`
 * above, without which it would widen to `string`; a channel added there becomes part of it by
 * itself.
 */
export type Channel = (typeof channels)[keyof typeof channels];
