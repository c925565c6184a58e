import { credentialUrl } from "../../../../protocol/connection-secrets";
import {
  bastionMethodCaption,
  defaultEditorChoice,
  maxConnectionTags,
  socketMethodCaption,
  sshMethodCaption,
  sslModeCaptions,
} from "../../../app";
import {
  type ConnectionDetails,
  ConnectionScheme,
  DBType,
  type EditorType,
  type OstraConnectionOptions,
  type SqliteConnectionOptions,
  type SslMode,
} from "../../../base";
import type { DialogValues } from "../../../controls";
import { defaultPort } from "./connection-method";

/** The record for a connection that the user is about to describe. */
export function newConnectionRecord(
  folderPath: string,
  takenCaptions: readonly string[],
): ConnectionDetails {
  let number = 1;
  while (number <= 999 && takenCaptions.includes(`New Connection ${number}`)) number++;
  return {
    id: -1,
    dbType: DBType.Ostra,
    caption: number <= 999 ? `New Connection ${number}` : "New Connection",
    description: "A new Database Connection",
    useSSH: false,
    useQUOR: false,
    options: { host: "localhost", port: 3306, scheme: ConnectionScheme.Ostra },
    settings: {},
    folderPath,
    index: -1,
  };
}

/** Makes a record of what the form holds, on the base of the record that is being edited. */
export function readConnectionForm(
  form: DialogValues,
  edited?: ConnectionDetails,
): ConnectionDetails {
  const field = fieldsOf(form);
  const dbType = field("general", "databaseType") as DBType;
  const method = field("ostraDetails", "scheme");
  const { badge: _badge, defaultEditor: _editor, ...settings } = edited?.settings ?? {};
  const editor = field("general", "defaultEditor") as string | undefined;
  return {
    ...(edited ?? { id: 0, index: -1 }),
    dbType,
    useSSH: dbType === DBType.Ostra && method === sshMethodCaption,
    useQUOR: dbType === DBType.Ostra && method === bastionMethodCaption,
    caption: text(field("information", "caption")),
    description: text(field("information", "description")),
    folderPath: text(field("general", "folderPath")) || "/",
    options: dbType === DBType.Sqlite ? sqliteOptions(form) : ostraOptions(form),
    tags: (field("general", "tags") as string[] | undefined) ?? [],
    settings:
      editor && editor !== defaultEditorChoice
        ? { ...settings, defaultEditor: editor as EditorType }
        : settings,
  };
}

function sqliteOptions(form: DialogValues): ConnectionDetails["options"] {
  const field = fieldsOf(form);
  return withoutMissing({
    dbFile: field("sqliteDetails", "dbFilePath"),
    otherParameters: field("sqliteAdvanced", "otherParameters"),
  }) as SqliteConnectionOptions;
}

/** Made anew each time: options of another method must not stay behind. */
function ostraOptions(form: DialogValues): OstraConnectionOptions {
  const field = fieldsOf(form);
  const method = field("ostraDetails", "scheme");
  const place = field("ostraDetails", "port");
  const isX = method === ConnectionScheme.Ostrax;
  const sslCaption = field("ssl", "sslMode");
  const sslModes = Array.from(sslModeCaptions).filter(([, caption]) => caption === sslCaption);
  const algorithms = field("ostraAdvanced", "compressionAlgorithms") as string[] | undefined;
  return withoutMissing({
    scheme: isX ? ConnectionScheme.Ostrax : ConnectionScheme.Ostra,
    host: field("ostraDetails", "hostName"),
    ...(method === socketMethodCaption
      ? { socket: place || undefined }
      : { port: place ?? defaultPort(String(method)) }),
    user: field("ostraDetails", "userName"),
    schema: field("ostraDetails", "defaultSchema"),
    "ssl-mode": sslModes[0]?.[0] as SslMode | undefined,
    "ssl-ca": field("ssl", "sslCaFile"),
    "ssl-cert": field("ssl", "sslCertFile"),
    "ssl-key": field("ssl", "sslKeyFile"),
    "ssl-cipher": field("ssl", "sslCipher"),
    compression: field("ostraAdvanced", "compression") || undefined,
    "compression-algorithms": algorithms?.join(","),
    "compression-level": field("ostraAdvanced", "compressionLevel"),
    "connect-timeout": field("ostraAdvanced", "timeout") ?? 0,
    ...(method === sshMethodCaption && {
      ssh: field("ssh", "ssh"),
      "ssh-identity-file": field("ssh", "sshKeyFile") || undefined,
      "ssh-config-file": field("ssh", "sshConfigFilePath"),
    }),
    ...(method === bastionMethodCaption && {
      "ssh-identity-file": field("veskBastion", "sshKeyFile") || undefined,
      "ssh-public-identity-file": field("veskBastion", "sshPublicKeyFile") || undefined,
      "profile-name": text(field("veskBastion", "profileName")).trim() || undefined,
      "bastion-id": field("veskBastion", "bastionId"),
      "ostra-db-system-id": field("veskBastion", "ostraDbSystemId"),
    }),
    "disable-vantor-check": field("ostraAdvanced", "disableVantorCheck"),
    "extra-options": field("ostraAdvanced", "extraOptions"),
  }) as OstraConnectionOptions;
}

/** What has to be mended before the form can be accepted, by field. */
export function connectionFormMessages(
  closing: boolean,
  form: DialogValues,
  takenCaptions: readonly string[],
): Record<string, string> {
  const field = fieldsOf(form);
  const dbType = field("general", "databaseType") as DBType;
  const tags = (field("general", "tags") as string[] | undefined) ?? [];
  const caption = text(field("information", "caption"));
  // In folders, connections can be called like others elsewhere.
  const isInFolder = (text(field("general", "folderPath")) || "/") !== "/";
  const isTaken = !isInFolder && takenCaptions.includes(caption);
  const isSqlite = dbType === DBType.Sqlite;
  const path = text(field("sqliteDetails", "dbFilePath"));
  // Any other path would depend on the folder that the client was started in.
  const isFull = /^(\/|~[/\\]|[a-z]:[/\\])/i.test(path);
  const isOstra = dbType === DBType.Ostra;
  const hasPort = isOstra && field("ostraDetails", "scheme") !== socketMethodCaption;
  const host = text(field("ostraDetails", "hostName"));
  const port = field("ostraDetails", "port");
  const user = text(field("ostraDetails", "userName"));
  const timeout = field("ostraAdvanced", "timeout");

  type Fault = [isThere: boolean, field: string, message: string];
  const faults: Fault[] = [
    [!isSqlite && !isOstra, "databaseType", "Select one of the database types for your connection"],
    [tags.length > maxConnectionTags, "tags", `Select at most ${maxConnectionTags} tags`],
    [isTaken, "caption", "A connection with that caption exists already"],
    [hasPort && !isCount(port), "port", "The port must be a valid integer >= 0"],
    [hasPort && Number(port) > 65_535, "port", "There is no port above 65535"],
    [isOstra && !isCount(timeout), "timeout", "The timeout must be a valid integer >= 0"],
  ];
  // Until the form closes, the user may still come to these.
  const gaps: Fault[] = [
    [caption === "", "caption", "The caption cannot be empty"],
    [isSqlite && path !== "" && !isFull, "dbFilePath", 'Begin the path with "/" or "~/"'],
    [isSqlite && path === "", "dbFilePath", "Specify the path to an existing Sqlite DB file"],
    [hasPort && host === "", "hostName", "Specify a valid host name or IP address"],
    [isOstra && user === "", "userName", "The user name must not be empty"],
  ];
  const found = [...faults, ...(closing ? gaps : [])].filter(([isThere]) => isThere);
  return Object.fromEntries(found.map(([, key, message]) => [key, message]));
}

/** Where the server listens, as its passwords are filed. */
export function credentialAddress(form: DialogValues): { user: string; url: string } | undefined {
  const field = fieldsOf(form);
  const user = text(field("ostraDetails", "userName"));
  const host = text(field("ostraDetails", "hostName"));
  if (!user || !host) return undefined;
  // The record leaves out a socket's path when the default one is meant.
  const isSocket = field("ostraDetails", "scheme") === socketMethodCaption;
  const socket = isSocket ? { socket: text(field("ostraDetails", "port")) } : {};
  return { user, url: credentialUrl({ ...ostraOptions(form), ...socket }) };
}

/** Reads values of a form by section and key. */
export function fieldsOf({ sections }: DialogValues): (section: string, key: string) => unknown {
  return (section, key) => sections.get(section)?.values[key]?.value;
}

function isCount(value: unknown): boolean {
  return (
    value === undefined || value === null || (Number.isInteger(Number(value)) && Number(value) >= 0)
  );
}

function text(value: unknown): string {
  return value === undefined || value === null ? "" : String(value);
}

function withoutMissing<T extends object>(record: T): Partial<T> {
  return Object.fromEntries(
    Object.entries(record).filter(([, value]) => value !== undefined),
  ) as Partial<T>;
}
