import { DBType, SslMode } from "../../base";
import { Assets } from "../../controls";

/** The colours of connection tags: eight light ones, which take dark text, then eight dark ones. */
export const connectionBadgeColors: readonly string[] = [
  "#ff2d55",
  "#ff9f0a",
  "#ffd60a",
  "#32d74b",
  "#c7c7c7",
  "#0a84ff",
  "#bf5af2",
  "#ff4fd8",
  "#7f1d1d",
  "#7c2d12",
  "#713f12",
  "#14532d",
  "#3f3f46",
  "#1e3a8a",
  "#4c1d95",
  "#831843",
];

/** The most tags that a connection can have. */
export const maxConnectionTags = 4;

/** Tag definitions in this setting move into the backend's store. News of tags go by the same key. */
export const connectionBadgesKey = "dbEditor.connectionBadges";

/** The user has dismissed the notice about connections of older tools. */
export const configurationImportDismissedKey =
  "dbEditor.connectionBrowser.configurationImport.dismissed";

export const connectionEditorTitle = "Database Connection Configuration";

/** Choosing it removes the connection's own choice of its first editor. */
export const defaultEditorChoice = "Default";

export const socketMethodCaption = "ostra (socket/pipe)";
export const sshMethodCaption = "ostra + SSH tunnel";
export const bastionMethodCaption = "ostra + Nimbra Bastion";

/** In the order of the connection editor, which shows `Preferred` while nothing is stored. */
export const sslModeCaptions: ReadonlyMap<SslMode, string> = new Map([
  [SslMode.Disabled, "Disable"],
  [SslMode.Preferred, "Preferred"],
  [SslMode.Required, "Require"],
  [SslMode.VerifyCA, "Require and Verify CA"],
  [SslMode.VerifyIdentity, "Require and Verify Identity"],
]);

/** The icons of connection tiles. */
export const dbTypeToIconMap: ReadonlyMap<DBType, string> = new Map([
  [DBType.Sqlite, Assets.db.sqliteConnectionIcon],
  [DBType.Ostra, Assets.db.ostraConnectionIcon],
]);
