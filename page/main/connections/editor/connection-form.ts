import {
  defaultEditorChoice,
  maxConnectionTags,
  socketMethodCaption,
  sslModeCaptions,
} from "../../../app";
import {
  baseFileName,
  CommonDialogValueOption,
  CompressionMode,
  type ConnectionDetails,
  DBType,
  EditorType,
  type OstraConnectionOptions,
  SqlModeFlag,
  SslMode,
} from "../../../base";
import {
  type DialogSection,
  type DialogValue,
  type DialogValues,
  IconGlyph,
  type ValueEditDialog,
} from "../../../controls";
import { connectionTileTags, tagStyles } from "../tags/connection-tags";
import type { TagDefinitions } from "../tags/tag-definitions";
import { type BastionActions, bastionSection } from "./bastion-section";
import {
  connectionMethod,
  connectionMethods,
  connectionPathCaption,
  defaultPort,
} from "./connection-method";

export interface FormChoices {
  dbTypes: string[];
  folderPaths: string[];
  tags: TagDefinitions;
}

/** What the form asks of the editor. */
export interface FormActions {
  changeType(type: string, dialog: ValueEditDialog): void;
  changeFolder(path: string, dialog: ValueEditDialog): void;
  changeTags(tags: string[], dialog: ValueEditDialog): void;
  changeMethod(method: string, dialog: ValueEditDialog): void;
  editTags(): void;
  storePassword(values: DialogValues): void;
  clearPassword(values: DialogValues): void;
  bastion: BastionActions;
}

/** Describes the form for a connection. Sections show for the type and the method they belong to. */
export function connectionForm(
  record: ConnectionDetails,
  choices: FormChoices,
  actions: FormActions,
): DialogValues {
  const isOstra = record.dbType === DBType.Ostra;
  const options: OstraConnectionOptions = isOstra ? record.options : { host: "localhost" };
  return {
    id: String(record.id),
    sections: new Map([
      ["information", information(record)],
      ["general", general(record, choices, actions)],
      ["sqliteDetails", sqliteDetails(record)],
      ["sqliteAdvanced", sqliteAdvanced(record)],
      ["ostraDetails", ostraDetails(record, options, actions)],
      ["ssh", sshTunnel(options)],
      ["veskBastion", bastionSection(options, actions.bastion)],
      ["ssl", ssl(options)],
      ["ostraAdvanced", ostraAdvanced(options)],
    ]),
  };
}

export const newFolderChoice = "<Add new folder>";

const { AutoFocus, Grouped, Hidden, NewGroup, ReadOnly } = CommonDialogValueOption;

function information({ caption, description }: ConnectionDetails): DialogSection {
  return {
    values: {
      caption: {
        type: "text",
        caption: "Caption",
        value: caption,
        placeholder: "<enter a unique caption>",
        description: "Short label for this database connection",
        horizontalSpan: 3,
        options: [AutoFocus],
      },
      description: {
        type: "text",
        caption: "Description",
        value: description,
        placeholder: "<describe the connection>",
        description: "More detailed description of the connection",
        horizontalSpan: 5,
      },
    },
  };
}

function general(
  record: ConnectionDetails,
  { dbTypes, folderPaths, tags }: FormChoices,
  actions: FormActions,
): DialogSection {
  return {
    values: {
      tags: {
        type: "set",
        caption: "Tags",
        value: connectionTileTags(record, tags).map(({ caption }) => caption),
        tagSet: Object.keys(tags),
        tagStyles: tagStyles(tags),
        description: `Select up to ${maxConnectionTags} tags to display with the connection.`,
        horizontalSpan: 4,
        onChange: actions.changeTags,
        captionAction: { icon: IconGlyph.Edit, tooltip: "Edit tags", onClick: actions.editTags },
      },
      defaultEditor: {
        type: "choice",
        caption: "Default Editor",
        value: record.settings?.defaultEditor ?? defaultEditorChoice,
        choices: [defaultEditorChoice, EditorType.DbNotebook, EditorType.DbScript],
        description: "Choose the global default or override it for this connection",
        horizontalSpan: 3,
      },
      folderPath: {
        type: "choice",
        caption: "Folder Path",
        value: record.folderPath || "/",
        choices: folderPaths,
        description: "Path of the folder holding the connection",
        horizontalSpan: 3,
        onChange: actions.changeFolder,
      },
      databaseType: {
        type: "choice",
        caption: "Database Type",
        value: record.dbType,
        choices: dbTypes,
        description: "Database connection type",
        horizontalSpan: 2,
        onChange: actions.changeType,
      },
    },
  };
}

function sqliteDetails({ options }: ConnectionDetails): DialogSection {
  return {
    caption: "Basic",
    contexts: [DBType.Sqlite],
    groupName: "groupSqlite",
    values: {
      dbFilePath: {
        type: "resource",
        caption: "Database Path",
        value: options.dbFile,
        filters: { "SQLite 3": ["sqlite3", "sqlite"], "All Files": ["*"] },
        placeholder: "<Enter the DB file location>",
        horizontalSpan: 8,
        onChange: (file, dialog) => dialog.updateInputValue(databaseName(file?.name), "dbName"),
      },
      dbName: {
        type: "text",
        caption: "Database Name",
        value: options.dbName?.trim() ? options.dbName : databaseName(options.dbFile),
        placeholder: "<enter a database name>",
        options: [ReadOnly],
      },
    },
  };
}

/** A database file is known by its name without the usual endings. */
function databaseName(path = ""): string {
  return baseFileName(path).replace(/\.sqlite3?$/, "");
}

function sqliteAdvanced({ options }: ConnectionDetails): DialogSection {
  return {
    caption: "Advanced",
    contexts: [DBType.Sqlite],
    groupName: "groupSqlite",
    values: {
      otherParameters: {
        type: "text",
        caption: "Other Parameters",
        value: options.otherParameters,
        multiLine: true,
        horizontalSpan: 8,
      },
    },
  };
}

function ostraDetails(
  record: ConnectionDetails,
  options: OstraConnectionOptions,
  actions: FormActions,
): DialogSection {
  const method = connectionMethod({ ...record, options });
  const isSocket = method === socketMethodCaption;
  return {
    caption: "Basic",
    contexts: [DBType.Ostra],
    groupName: "group1",
    values: {
      scheme: {
        type: "choice",
        caption: "Connection Method",
        value: method,
        choices: [...connectionMethods],
        trailingDescription: connectionPathCaption(method),
        horizontalSpan: 8,
        onChange: actions.changeMethod,
      },
      hostName: {
        type: "text",
        caption: "Host Name or IP Address",
        value: options.host,
        horizontalSpan: 4,
        options: isSocket ? [Hidden] : [],
      },
      port: isSocket
        ? { ...socketField("Socket Path"), value: options.socket }
        : portField(method, options.port),
      userName: { type: "text", caption: "User Name", value: options.user, horizontalSpan: 4 },
      storePassword: {
        type: "button",
        value: "Store Password",
        horizontalSpan: 2,
        onClick: (_key, values) => actions.storePassword(values),
      },
      clearPassword: {
        type: "button",
        value: "Clear Password",
        horizontalSpan: 2,
        onClick: (_key, values) => actions.clearPassword(values),
      },
      defaultSchema: {
        type: "text",
        caption: "Default Schema",
        value: options.schema,
        horizontalSpan: 4,
      },
    },
  };
}

export function portField(method: string, port?: number): DialogValue {
  const placeholder = defaultPort(method);
  return {
    type: "number",
    caption: "Port",
    value: port ?? placeholder,
    placeholder,
    horizontalSpan: 4,
  };
}

export function socketField(caption: string): DialogValue & { type: "text" } {
  return { type: "text", caption, placeholder: "Default", horizontalSpan: 8 };
}

function sshTunnel(options: OstraConnectionOptions): DialogSection {
  const keyFile = options.ssh === undefined ? "" : options["ssh-identity-file"];
  return {
    caption: "SSH Tunnel",
    contexts: [DBType.Ostra, "useSSH"],
    groupName: "group1",
    values: {
      missingTunnel,
      ssh: {
        type: "text",
        caption: "SSH URI",
        value: options.ssh,
        placeholder: "user@host:22",
        horizontalSpan: 4,
      },
      sshKeyFile: file("SSH Private Key File", keyFile, 4),
      sshConfigFilePath: file(
        "Custom Path for the SSH Configuration File",
        options["ssh-config-file"],
      ),
    },
  };
}

function ssl(options: OstraConnectionOptions): DialogSection {
  const mode = options["ssl-mode"] ?? SslMode.Preferred;
  return {
    caption: "SSL",
    contexts: [DBType.Ostra],
    groupName: "group1",
    values: {
      sslMode: {
        type: "choice",
        caption: "SSL Mode",
        value: sslModeCaptions.get(mode),
        choices: [...sslModeCaptions.values()],
        horizontalSpan: 3,
      },
      sslCipher: {
        type: "text",
        caption: "Permitted ciphers (optional, comma separated list)",
        value: options["ssl-cipher"],
        horizontalSpan: 5,
      },
      sslCaFile: file("Path to Certificate Authority file for SSL", options["ssl-ca"]),
      sslCertFile: file("Path to Client Certificate file for SSL", options["ssl-cert"]),
      sslKeyFile: file("Path to Client Key file for SSL", options["ssl-key"]),
    },
  };
}

function ostraAdvanced(options: OstraConnectionOptions): DialogSection {
  return {
    caption: "Advanced",
    contexts: [DBType.Ostra],
    groupName: "group1",
    values: {
      sqlMode: {
        type: "checkList",
        caption: "SQL Mode",
        checkList: Object.entries(SqlModeFlag).map(([id, caption]) => ({ data: { id, caption } })),
        horizontalSpan: 4,
        verticalSpan: 3,
      },
      timeout: {
        type: "number",
        caption: "Connection Timeout",
        value: options["connect-timeout"],
        placeholder: 0,
        horizontalSpan: 4,
      },
      compression: {
        type: "choice",
        caption: "Compression",
        value: options.compression,
        choices: Object.keys(CompressionMode),
        optional: true,
        horizontalSpan: 2,
      },
      compressionLevel: {
        type: "number",
        caption: "Compression Level",
        value: options["compression-level"] ?? 3,
        horizontalSpan: 2,
      },
      compressionAlgorithms: {
        type: "set",
        caption: "Compression Algorithms",
        value: options["compression-algorithms"]?.split(",").filter(Boolean),
        tagSet: ["zstd", "zlib", "lz4", "uncompressed"],
        horizontalSpan: 4,
      },
      disableVantorCheckTitle: {
        type: "description",
        caption: "Connection Startup Checks",
        horizontalSpan: 4,
        options: [Grouped, NewGroup],
      },
      disableVantorCheck: {
        type: "boolean",
        caption: "Disable Vantor Check",
        value: options["disable-vantor-check"] ?? false,
        horizontalSpan: 4,
        options: [Grouped],
      },
      extraOptions: {
        type: "matrix",
        caption: "Other Connection Options",
        value: options["extra-options"],
        horizontalSpan: 8,
      },
    },
  };
}

const missingTunnel: DialogValue = {
  type: "description",
  value:
    "This version cannot connect through an SSH tunnel yet. The settings are kept for one that can.",
  horizontalSpan: 8,
};

function file(caption: string, value?: string, horizontalSpan = 8): DialogValue {
  return { type: "resource", caption, value, horizontalSpan };
}
