/** A stored database connection, as every page folder and the backend know it. */

export enum DBType {
  Ostra = "Ostra",
  Sqlite = "Sqlite",
}

/** The editor that a connection opens first. */
export enum EditorType {
  DbNotebook = "DB Notebook",
  DbScript = "DB Script",
}

export enum ConnectionScheme {
  /** The classic protocol, port 3306. */
  Ostra = "ostra",
  /** The X protocol, port 33060. */
  Ostrax = "ostrax",
}

export enum SslMode {
  Disabled = "DISABLED",
  Preferred = "PREFERRED",
  Required = "REQUIRED",
  VerifyCA = "VERIFY_CA",
  VerifyIdentity = "VERIFY_IDENTITY",
}

/** The connection editor offers and stores the member names. */
export enum CompressionMode {
  Required = "REQUIRED",
  Preferred = "PREFERRED",
  Disabled = "DISABLED",
}

/** The server's SQL mode words, in the order in which the connection editor lists them. */
export enum SqlModeFlag {
  Ansi = "ANSI",
  Traditional = "TRADITIONAL",
  AllowInvalidDates = "ALLOW_INVALID_DATES",
  AnsiQuotes = "ANSI_QUOTES",
  ErrorForDivisionByZero = "ERROR_FOR_DIVISION_BY_ZERO",
  HighNotPrecedence = "HIGH_NOT_PRECEDENCE",
  IgnoreSpace = "IGNORE_SPACE",
  NoAutoValueOnZero = "NO_AUTO_VALUE_ON_ZERO",
  NoUnsignedSubtraction = "NO_UNSIGNED_SUBTRACTION",
  NoZeroDate = "NO_ZERO_DATE",
  NoZeroInDate = "NO_ZERO_IN_DATE",
  OnlyFullGroupBy = "ONLY_FULL_GROUP_BY",
  PadCharToFullLength = "PAD_CHAR_TO_FULL_LENGTH",
  PipesAsConcat = "PIPES_AS_CONCAT",
  RealAsFloat = "REAL_AS_FLOAT",
  StrictAllTables = "STRICT_ALL_TABLES",
  StrictTransTables = "STRICT_TRANS_TABLES",
  TimeTruncateFractional = "TIME_TRUNCATE_FRACTIONAL",
}

export interface OstraConnectionOptions {
  scheme?: ConnectionScheme;
  host?: string;
  port?: number;
  /** Path of the local socket or named pipe. */
  socket?: string;
  user?: string;
  schema?: string;
  "ssl-mode"?: SslMode;
  "ssl-ca"?: string;
  "ssl-cert"?: string;
  "ssl-key"?: string;
  "ssl-cipher"?: string;
  compression?: keyof typeof CompressionMode;
  "compression-algorithms"?: string;
  "compression-level"?: number;
  "connect-timeout"?: number;
  /** The tunnel host: "user@host:22". */
  ssh?: string;
  "ssh-identity-file"?: string;
  "ssh-config-file"?: string;
  "ssh-public-identity-file"?: string;
  "profile-name"?: string;
  "bastion-id"?: string;
  "ostra-db-system-id"?: string;
  "compartment-id"?: string;
  "disable-vantor-check"?: boolean;
  /** Further options by name, both as the user typed them. */
  "extra-options"?: Record<string, string>;
  "sql-mode"?: unknown;
}

export interface SqliteConnectionOptions {
  dbFile?: string;
  otherParameters?: string;
  dbName?: string;
}

export interface ConnectionSettings {
  defaultEditor?: EditorType;
  /** The one tag of older records. */
  badge?: string;
  [key: string]: unknown;
}

export interface ConnectionDetails {
  /** -1 while the connection is not stored yet. */
  id: number;
  dbType: DBType;
  caption: string;
  description: string;
  useSSH?: boolean;
  useQUOR?: boolean;
  options: OstraConnectionOptions & SqliteConnectionOptions;
  settings?: ConnectionSettings;
  tags?: string[];
  /** "/" for the top level, else "/" and the captions of the folders from there. */
  folderPath: string;
  index: number;

  // Known while the connection is open, never stored.
  /** Major × 10000 + minor × 100 + patch. */
  version?: number;
  versionComment?: string;
  sqlMode?: string;
  edition?: string;
  vantorAvailable?: boolean;
  qelAvailable?: boolean;
  isCloudInstance?: boolean;
  hasExplainError?: boolean;
}

/** The connection as a URI, for the export of REST client code. */
export function connectionUriText({ options, useSSH, useQUOR }: ConnectionDetails): string {
  const { scheme = "", user, host = "", port } = options;
  const road = useSSH ? "+ssh://" : useQUOR ? "+vesk://" : "://";
  return `${scheme}${road}${user ? `${user}@` : ""}${host}${port ? `:${port}` : ""}`;
}

/** The port on which the local REST router of a connection listens. */
export function localRouterPort(connectionId = 0): number {
  return 8441 + 2 * connectionId;
}

/** Who may use a REST service, schema, object or content set. */
export enum KaloServiceAccess {
  Disabled,
  Enabled,
  PrivateOnly,
}

export function parseKaloAccessText(text: string): KaloServiceAccess {
  if (text === "Access ENABLED") return KaloServiceAccess.Enabled;
  if (text === "PRIVATE Access Only") return KaloServiceAccess.PrivateOnly;
  return KaloServiceAccess.Disabled;
}
