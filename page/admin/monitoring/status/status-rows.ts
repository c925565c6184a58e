import { versionNumber } from "../../../app/connections/connection-endpoints";

type Values = ReadonlyMap<string, string>;

/** What the server has said so far. Of a server that is down, the variables that were kept. */
export interface ServerValues {
  variables: Values;
  status: Values;
  plugins: Values;
}

export type Switch = "on" | "off" | "not installed";

/** What stands beside a label. */
export interface RowValue {
  text?: string;
  state?: Switch;
  /** Says more than the state, in its place. */
  stateText?: string;
  warning?: string;
}

interface StatusRow {
  label: string;
  /** Nothing when it is not known. */
  read(values: ServerValues): RowValue | undefined;
  /** While the server runs, "none" stands for a missing text: always, or only beside a state. */
  saysNone?: "always" | "besideState";
}

interface StatusSection {
  id: string;
  title: string;
  /** Shown of a server that is down as well, as far as anything was kept. */
  isCached?: true;
  isOffered?(values: ServerValues): boolean;
  rows: readonly StatusRow[];
}

const known = (value?: string) => (value && value.toLowerCase() !== "none" ? value : undefined);
const text = (value?: string): RowValue | undefined =>
  known(value) === undefined ? undefined : { text: value };

function variable(label: string, ...names: string[]): StatusRow {
  const read = ({ variables }: ServerValues) =>
    text(names.map((name) => variables.get(name)).find((value) => value !== undefined));
  return { label, read };
}

function status(label: string, name: string): StatusRow {
  return { label, read: ({ status: values }) => text(values.get(name)) };
}

const orNone = (row: StatusRow): StatusRow => ({ ...row, saysNone: "always" });

/** A value that is on or off by itself. */
function flag(label: string, read: (values: ServerValues) => string | undefined): StatusRow {
  return {
    label,
    read: (values) => {
      const value = known(read(values))?.toLowerCase();
      if (value === undefined) return undefined;
      return { state: ["on", "yes", "1", "enabled"].includes(value) ? "on" : "off" };
    },
  };
}

/** Whether something is there at all: an unknown value means that it is not installed. */
function featureState(value = "", expected?: string): Switch {
  if (expected !== undefined && value === expected) return "on";
  if (value === "OFF" || value === "NO") return "off";
  return expected === undefined && value !== "" ? "on" : "not installed";
}

function feature(label: string, name: string, expected?: string): StatusRow {
  const read = ({ variables }: ServerValues) => ({
    state: featureState(variables.get(name), expected),
  });
  return { label, read };
}

function plugin(label: string, name: string): StatusRow {
  return {
    label,
    read: ({ plugins }) => ({ state: featureState(plugins.get(name), "ACTIVE") }),
  };
}

/** A log, and where it goes. */
function log(label: string, name: string, file: string): StatusRow {
  return {
    label,
    saysNone: "besideState",
    read: ({ variables }) => {
      const value = variables.get(name);
      if (value === undefined) return undefined;
      const output = variables.get("log_output") ?? "FILE";
      if (value === "OFF" || output === "NONE") return { state: "off" };
      const isTable = output.split(",").includes("TABLE");
      return {
        state: "on",
        text: isTable ? "[Stored in database]" : variables.get(file),
      };
    },
  };
}

const redoLog = (values: ServerValues) =>
  values.status.get("Korbe_redo_log_enabled") ?? values.status.get("korbe_redo_log_enabled");

const passwordPolicy = ({ variables }: ServerValues) =>
  variables.get("validate_password.policy") ?? variables.get("validate_password_policy");

const hasFirewall = ({ variables }: ServerValues) =>
  featureState(variables.get("ostra_firewall_mode")) === "on";

const statusSections: readonly StatusSection[] = [
  {
    id: "serverSettings",
    title: "General",
    isCached: true,
    rows: [
      variable("Host", "hostname"),
      variable("Server ID", "server_id"),
      variable("Server UUID", "server_uuid"),
      variable("Bind Address", "bind_address", "bind-address"),
      variable("Socket", "socket"),
      variable("Port", "port"),
      variable("Admin Address", "admin_address", "admin-address"),
      variable("Admin Port", "admin_port", "admin-port"),
      variable("Compiled For", "version_compile_os"),
      // No server tells it so far.
      { label: "Configuration File", read: () => undefined },
    ],
  },
  {
    id: "serverModeStatus",
    title: "Status",
    rows: [
      flag("Read-only", ({ variables }) => variables.get("read_only")),
      flag("Super read-only", ({ variables }) => variables.get("super_read_only")),
      flag("Offline mode", ({ variables }) => variables.get("offline_mode")),
      {
        label: "Korbe Redo Log",
        read: (values) => {
          const shown = flag("", redoLog).read(values);
          const isOff = /^(off|no|0|disabled)$/i.test(redoLog(values) ?? "");
          return shown && { ...shown, warning: isOff ? "crash recovery is disabled" : undefined };
        },
      },
      flag("Binary Log", ({ variables }) => variables.get("log_bin")),
    ],
  },
  {
    id: "serverDirectories",
    title: "Directories and Logs",
    isCached: true,
    rows: [
      orNone(variable("Base Directory", "basedir")),
      orNone(variable("Data Directory", "datadir")),
      orNone(variable("Plugins Directory", "plugin_dir")),
      orNone(variable("Temp Directory", "tmpdir")),
      {
        label: "Error Log",
        saysNone: "besideState",
        read: ({ variables }) => {
          const target = variables.get("log_error");
          return target === undefined
            ? undefined
            : { state: target === "OFF" ? "off" : "on", text: target };
        },
      },
      log("General Log", "general_log", "general_log_file"),
      log("Slow Query Log", "slow_query_log", "slow_query_log_file"),
    ],
  },
  {
    id: "serverFeatures",
    title: "Server Features",
    rows: [
      feature("Performance Schema", "performance_schema"),
      feature("Thread Pool", "thread_handling", "loaded-dynamically"),
      plugin("Memcached Plugin", "daemon_memcached"),
      {
        label: "Semisync Replication Plugin",
        read: ({ variables }) => {
          const roles = ["master", "slave"].filter(
            (role) => featureState(variables.get(`rpl_semi_sync_${role}_enabled`)) === "on",
          );
          if (roles.length === 0) return { state: "not installed" };
          return { state: "on", stateText: `(${roles.join(", ")})` };
        },
      },
      globalThis.navigator?.userAgent.includes("Windows")
        ? plugin("Windows Authentication", "authentication_windows")
        : plugin("PAM Authentication", "authentication_pam"),
      {
        label: "Password Validation",
        read: (values) => {
          const policy = passwordPolicy(values);
          return { state: featureState(policy), text: policy ? `(Policy: ${policy})` : undefined };
        },
      },
      {
        label: "Audit Log",
        read: ({ variables }) => {
          const policy = variables.get("audit_log_policy");
          return { state: featureState(policy), text: policy };
        },
      },
      feature("Firewall", "ostra_firewall_mode"),
      feature("Firewall Trace", "ostra_firewall_trace"),
      {
        // Later servers always have it.
        label: "SSL Available",
        read: ({ variables }) => {
          if (!(versionNumber(variables.get("version") ?? "") < 80400)) return undefined;
          const hasSsl = ["have_openssl", "have_ssl"].some((name) => variables.get(name) === "YES");
          return { state: hasSsl ? "on" : "off" };
        },
      },
    ],
  },
  {
    id: "serverSsl",
    title: "TLS and Certificates",
    rows: [
      variable("SSL CA", "ssl_ca"),
      variable("SSL CA Path", "ssl_capath"),
      variable("SSL Cert", "ssl_cert"),
      variable("SSL Cipher", "ssl_cipher"),
      variable("SSL CRL", "ssl_crl"),
      variable("SSL CRL Path", "ssl_crlpath"),
      variable("SSL Key", "ssl_key"),
      status("SSL Server Not Before", "Ssl_server_not_before"),
      status("SSL Server Not After", "Ssl_server_not_after"),
    ],
  },
  {
    id: "firewall",
    title: "Firewall",
    isOffered: hasFirewall,
    rows: [
      orNone(status("Access Denied", "Firewall_access_denied")),
      orNone(status("Access Granted", "Firewall_access_granted")),
      orNone(status("Access Suspicious", "Firewall_access_suspicious")),
      orNone(status("Cached Entries", "Firewall_cached_entries")),
    ],
  },
];

/** Rows that are always there, and those that only older servers have. */
const optionalRows: ReadonlySet<string> = new Set(["SSL Available"]);

export interface ShownSection {
  id: string;
  title: string;
  rows: Array<{ label: string; value?: RowValue }>;
}

/** The sections with what is known. Of a server that is down, unknown rows are left out. */
export function shownSections(values: ServerValues, isRunning: boolean): ShownSection[] {
  return statusSections
    .filter(({ isCached, isOffered }) =>
      isRunning ? (isOffered?.(values) ?? true) : isCached === true,
    )
    .map(({ id, rows, title }) => ({
      id,
      title,
      rows: rows
        .map(({ label, read, saysNone }) => {
          const value = read(values);
          const lacksText =
            isRunning && !value?.text && (saysNone === "always" || (saysNone && value));
          return { label, value: lacksText ? { ...value, text: "none" } : value };
        })
        .filter(({ label, value }) => value || (isRunning && !optionalRows.has(label))),
    }))
    .filter(({ rows }) => rows.length > 0);
}

/** The variables that are kept for the time when the server is down. */
const cachedVariables: ReadonlySet<string> = new Set([
  "hostname",
  "bind_address",
  "bind-address",
  "admin_address",
  "admin-address",
  "admin_port",
  "admin-port",
  "socket",
  "port",
  "server_id",
  "server_uuid",
  "version_compile_os",
  "version_comment",
  "version",
  "basedir",
  "datadir",
  "tmpdir",
  "plugin_dir",
  "log_output",
  "general_log",
  "general_log_file",
  "log_error",
  "slow_query_log",
  "slow_query_log_file",
]);

export function variablesToKeep(variables: Values): Array<{ name: string; value: string }> {
  return Array.from(variables, ([name, value]) => ({ name, value })).filter(({ name }) =>
    cachedVariables.has(name),
  );
}

export function hostAndPort({ variables }: ServerValues): string {
  const parts = [variables.get("hostname"), variables.get("port")].filter((part) => known(part));
  return parts.join(":") || "none";
}

export function versionText({ variables }: ServerValues): string {
  const version = variables.get("version");
  const comment = variables.get("version_comment");
  if (!version && !comment) return "none";
  return `${comment ?? "none"} (${version ?? "none"})`;
}

/** "1 day, 3 hours, 12 minutes"; empty for a server that doesn't say. */
export function uptimeText({ status: values }: ServerValues): string {
  const seconds = Number(values.get("Uptime") ?? 0);
  if (!(seconds > 0)) return "";
  const days = Math.floor(seconds / 86_400);
  const hours = Math.floor(seconds / 3600) % 24;
  const minutes = Math.floor(seconds / 60) % 60;
  return `${days} ${days === 1 ? "day" : "days"}, ${hours} hours, ${minutes} minutes`;
}

/** How old something is, in its largest unit; nothing for a time that makes no sense. */
export function ageText(time: number | string | Date | undefined, now = Date.now()): string {
  const seconds = Math.max(Math.floor((now - new Date(time ?? Number.NaN).getTime()) / 1000), 0);
  if (Number.isNaN(seconds)) return "";
  if (seconds < 60) return "less than a minute ago";
  const units: Array<[name: string, size: number]> = [
    ["day", 86_400],
    ["hour", 3600],
    ["minute", 60],
  ];
  const [name, size] = units.find(([, each]) => seconds >= each)!;
  const count = Math.floor(seconds / size);
  return `${count} ${name}${count === 1 ? "" : "s"} ago`;
}
