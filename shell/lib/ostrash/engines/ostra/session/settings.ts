import { hostname } from "node:os";
import { serverError } from "../errors";
import type { SettingScope } from "../reading/syntax";
import type { ReadingMode } from "../reading/tokens";
import type { ServerFile } from "../storage/server-file";
import type { Value } from "../types/column-type";
import { zoneOffset } from "../types/time-zone";
import { fixedSettings, globalSettings, type SettingValue, sessionSettings } from "./setting-table";

export const defaultVersion = "9.5.0";
export const versionComment = "Ostra Server, embedded";

/** The server's settings as one session sees them. */
export class Settings {
  private readonly own = new Map<string, SettingValue>();
  /** How often something was set. */
  changes = 0;
  private readonly fixed: Record<string, SettingValue>;

  constructor(
    private readonly server: ServerFile,
    private readonly details: {
      version: string;
      sqlMode?: string;
      port: number;
      sessionId: number;
    },
  ) {
    this.fixed = {
      ...fixedSettings,
      basedir: `${server.folder}-programs/`,
      datadir: `${server.folder}/`,
      tmpdir: "/tmp",
      hostname: hostname(),
      port: details.port,
      server_uuid: server.uuid,
      // Only when it is asked for: this takes longer than all the rest of opening a session.
      get system_time_zone() {
        return new Intl.DateTimeFormat("en", { timeZoneName: "short" })
          .formatToParts(new Date())
          .find((part) => part.type === "timeZoneName")!.value;
      },
      version: details.version,
      version_comment: versionComment,
      version_compile_machine: process.arch,
      version_compile_os: process.platform,
      version_compile_zlib: process.versions.zlib ?? "",
    };
    // What is set for all sessions later on holds for new ones.
    for (const { name } of server.all<{ name: string }>("SELECT name FROM settings")) {
      if (Object.hasOwn(sessionSettings, name)) this.own.set(name, this.global(name));
    }
    if (details.sqlMode !== undefined) {
      this.own.set("sql_mode", normalizedMode(details.sqlMode));
    }
  }

  get(scope: SettingScope, name: string): SettingValue {
    if (Object.hasOwn(this.fixed, name)) return this.fixed[name];
    if (name === "pseudo_thread_id") return this.details.sessionId;
    if (name === "timestamp") return this.own.get(name) ?? Date.now() / 1000;
    const isSession = Object.hasOwn(sessionSettings, name);
    if (!isSession && !Object.hasOwn(globalSettings, name)) {
      throw serverError("unknownVariable", name);
    }
    if (isSession && scope !== "GLOBAL") return this.own.get(name) ?? sessionSettings[name];
    if (!isSession && scope === "SESSION") throw serverError("globalVariable", name);
    return this.global(name);
  }

  private global(name: string): SettingValue {
    const row = this.server.lookUp(`setting ${name}`, () =>
      this.server.get<{ value: SettingValue }>("SELECT value FROM settings WHERE name = ?", name),
    );
    const start = sessionSettings[name] ?? globalSettings[name];
    return row ? (typeof start === "boolean" ? Boolean(row.value) : row.value) : start;
  }

  set(scope: SettingScope, name: string, given: Value | "DEFAULT"): void {
    this.changes++;
    if (Object.hasOwn(this.fixed, name)) throw serverError("readOnlyVariable", name);
    if (name === "timestamp") {
      this.own.set(name, Number(given) || null);
      return;
    }
    const isSession = Object.hasOwn(sessionSettings, name);
    if (!isSession && !Object.hasOwn(globalSettings, name)) {
      throw serverError("unknownVariable", name);
    }
    if (!isSession && (scope === "" || scope === "SESSION")) {
      throw serverError("globalVariable", name);
    }
    const start = sessionSettings[name] ?? globalSettings[name];
    const value = given === "DEFAULT" ? start : checked(name, start, given);
    if (scope === "" || scope === "SESSION") {
      this.own.set(name, given === "DEFAULT" ? this.global(name) : value);
    } else {
      this.server.keep(
        "INSERT OR REPLACE INTO settings (name, value, persisted) VALUES (?, ?, ?)",
        name,
        typeof value === "boolean" ? Number(value) : value,
        // What it has allowed to be taken away stays so, and with it the setting.
        Number(scope.startsWith("PERSIST") || name === "partial_revokes"),
      );
    }
  }

  /** All settings as SHOW VARIABLES lists them. */
  list(scope: SettingScope): [string, string][] {
    const names = [
      ...Object.keys(this.fixed),
      ...Object.keys(globalSettings),
      ...Object.keys(sessionSettings),
    ].sort();
    return names.map((name) => [
      name,
      shown(this.get(Object.hasOwn(sessionSettings, name) ? scope : "", name)),
    ]);
  }

  get mode(): string {
    return String(this.get("", "sql_mode"));
  }

  get strict(): boolean {
    return /STRICT_(TRANS|ALL)_TABLES/.test(this.mode);
  }

  readingMode(sqlMode = this.mode): ReadingMode {
    const [major, minor, patch] = this.details.version
      .split(/[.-]/)
      .map((part) => Number.parseInt(part, 10) || 0);
    return {
      ansiQuotes: /\bANSI(_QUOTES)?\b/.test(sqlMode),
      noBackslashEscapes: sqlMode.includes("NO_BACKSLASH_ESCAPES"),
      pipesAsConcat: /\b(PIPES_AS_CONCAT|ANSI)\b/.test(sqlMode),
      highNotPrecedence: sqlMode.includes("HIGH_NOT_PRECEDENCE"),
      version: major * 10000 + minor * 100 + patch,
    };
  }
}

export function shown(value: SettingValue): string {
  return typeof value === "boolean" ? (value ? "ON" : "OFF") : String(value ?? "");
}

const modeNames = new Set(
  (
    "ALLOW_INVALID_DATES ANSI ANSI_QUOTES ERROR_FOR_DIVISION_BY_ZERO HIGH_NOT_PRECEDENCE IGNORE_SPACE " +
    "NO_AUTO_VALUE_ON_ZERO NO_BACKSLASH_ESCAPES NO_DIR_IN_CREATE NO_ENGINE_SUBSTITUTION " +
    "NO_UNSIGNED_SUBTRACTION NO_ZERO_DATE NO_ZERO_IN_DATE ONLY_FULL_GROUP_BY PAD_CHAR_TO_FULL_LENGTH " +
    "PIPES_AS_CONCAT REAL_AS_FLOAT STRICT_ALL_TABLES STRICT_TRANS_TABLES TIME_TRUNCATE_FRACTIONAL " +
    "TRADITIONAL"
  ).split(" "),
);

const combinedModes: Record<string, string> = {
  ANSI: "REAL_AS_FLOAT,PIPES_AS_CONCAT,ANSI_QUOTES,IGNORE_SPACE,ONLY_FULL_GROUP_BY,ANSI",
  TRADITIONAL:
    "STRICT_TRANS_TABLES,STRICT_ALL_TABLES,NO_ZERO_IN_DATE,NO_ZERO_DATE,ERROR_FOR_DIVISION_BY_ZERO," +
    "TRADITIONAL,NO_ENGINE_SUBSTITUTION",
};

function normalizedMode(value: string): string {
  const names = value
    .toUpperCase()
    .split(",")
    .map((name) => name.trim())
    .filter((name) => name !== "");
  const unknown = names.find((name) => !modeNames.has(name));
  if (unknown !== undefined) throw serverError("wrongValueForVariable", "sql_mode", unknown);
  return [...new Set(names.flatMap((name) => (combinedModes[name] ?? name).split(",")))].join(",");
}

/** Settings that would change answers in a way the embedded server does not know. */
const fixedAnswers = new Set([
  "auto_increment_increment",
  "auto_increment_offset",
  "completion_type",
  "default_week_format",
  "lc_time_names",
  "sql_auto_is_null",
  "sql_generate_invisible_primary_key",
  "sql_require_primary_key",
]);

function checked(name: string, start: SettingValue, given: Value): SettingValue {
  const value = converted(name, start, given);
  if (fixedAnswers.has(name) && String(value) !== String(start)) {
    throw serverError("notSupported", `${name} = ${shown(value)}`);
  }
  return value;
}

function converted(name: string, start: SettingValue, value: Value): SettingValue {
  const refuse = () => serverError("wrongValueForVariable", name, String(value));
  if (typeof start === "boolean") {
    const text = String(value).toUpperCase();
    if (!["ON", "OFF", "1", "0", "TRUE", "FALSE"].includes(text)) throw refuse();
    return ["ON", "1", "TRUE"].includes(text);
  }
  if (typeof start === "number" || typeof start === "bigint") {
    if (typeof value !== "number" && typeof value !== "bigint") {
      throw serverError("wrongTypeForVariable", name);
    }
    return value;
  }
  if (value === null) throw refuse();
  if (name === "time_zone" && zoneOffset(String(value), 0) === undefined) {
    throw serverError("unknownZone", String(value));
  }
  return name === "sql_mode" ? normalizedMode(String(value)) : String(value);
}
