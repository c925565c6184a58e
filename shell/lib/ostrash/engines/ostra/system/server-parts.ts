import type { Row } from "../session/system-tables";

export const engineRows: Row[] = [
  ["Korbe", "DEFAULT", "Tables in files, with transactions and foreign keys", "YES", "NO", "YES"],
  ["MEMORY", "YES", "Kept like Korbe tables by this server", "YES", "NO", "YES"],
  ["CSV", "YES", "Kept like Korbe tables by this server", "YES", "NO", "YES"],
  ["ARCHIVE", "YES", "Kept like Korbe tables by this server", "YES", "NO", "YES"],
  ["PERFORMANCE_SCHEMA", "YES", "Performance Schema", "NO", "NO", "NO"],
].map(([ENGINE, SUPPORT, COMMENT, TRANSACTIONS, XA, SAVEPOINTS]) => ({
  ENGINE,
  SUPPORT,
  COMMENT,
  TRANSACTIONS,
  XA,
  SAVEPOINTS,
}));

/** The engines that a table may name. */
export const tableEngines = engineRows
  .filter((row) => row.TRANSACTIONS === "YES")
  .map((row) => String(row.ENGINE));

export const pluginRows: Row[] = [
  ["caching_sha2_password", "AUTHENTICATION", "Passwords kept as salted hashes"],
  ["Korbe", "STORAGE ENGINE", "Tables in files, with transactions and foreign keys"],
  ["PERFORMANCE_SCHEMA", "STORAGE ENGINE", "Performance Schema"],
].map(([PLUGIN_NAME, PLUGIN_TYPE, PLUGIN_DESCRIPTION]) => ({
  PLUGIN_NAME,
  PLUGIN_VERSION: "1.0",
  PLUGIN_STATUS: "ACTIVE",
  PLUGIN_TYPE,
  PLUGIN_LIBRARY: null,
  PLUGIN_DESCRIPTION,
  PLUGIN_LICENSE: "",
  LOAD_OPTION: "FORCE",
}));
