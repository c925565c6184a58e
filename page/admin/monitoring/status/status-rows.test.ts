import { expect, it } from "vitest";
import { ageText, type ServerValues, shownSections, uptimeText } from "./status-rows";

const server = (variables: object, status = {}, plugins = {}): ServerValues => ({
  variables: new Map(Object.entries(variables)),
  status: new Map(Object.entries(status)),
  plugins: new Map(Object.entries(plugins)),
});

const row = (values: ServerValues, label: string) =>
  shownSections(values, true)
    .flatMap(({ rows }) => rows)
    .find((each) => each.label === label);

it.each([
  ["General Log", { general_log: "ON", log_output: "FILE,TABLE" }, ["on", "[Stored in database]"]],
  ["General Log", { general_log: "ON", log_output: "NONE" }, ["off", "none"]],
  ["Slow Query Log", { slow_query_log: "ON", slow_query_log_file: "/s.log" }, ["on", "/s.log"]],
  ["Thread Pool", { thread_handling: "one-thread-per-connection" }, ["not installed", undefined]],
  ["Thread Pool", { thread_handling: "loaded-dynamically" }, ["on", undefined]],
  ["Data Directory", {}, [undefined, "none"]],
  ["Semisync Replication Plugin", {}, ["not installed", undefined]],
  ["Read-only", { read_only: "0" }, ["off", undefined]],
  ["SSL Available", { version: "8.0.36", have_ssl: "YES" }, ["on", undefined]],
])("shows %s of %j as %j", (label, variables, [state, text]) => {
  expect(row(server(variables), label)?.value).toEqual({ state, text });
});

it("has rows of older servers for these alone, and a warning for a disabled redo log", () => {
  expect(row(server({ version: "8.4.0", have_ssl: "YES" }), "SSL Available")).toBeUndefined();
  expect(row(server({}), "Host")).toEqual({ label: "Host", value: undefined });
  expect(row(server({}, { Korbe_redo_log_enabled: "OFF" }), "Korbe Redo Log")?.value).toEqual({
    state: "off",
    warning: "crash recovery is disabled",
  });
  const semisync = { rpl_semi_sync_master_enabled: "ON", rpl_semi_sync_slave_enabled: "OFF" };
  expect(row(server(semisync), "Semisync Replication Plugin")?.value?.stateText).toBe("(master)");
  expect(
    row(server({}, {}, { authentication_pam: "DISABLED" }), "PAM Authentication")?.value,
  ).toEqual({ state: "not installed" });
});

it("shows of a server that is down what was kept, and nothing else", () => {
  const shown = shownSections(
    server({ hostname: "db1", datadir: "/data", read_only: "ON" }),
    false,
  );
  expect(shown.map(({ rows, title }) => [title, rows.map(({ label }) => label)])).toEqual([
    ["General", ["Host"]],
    ["Directories and Logs", ["Data Directory"]],
  ]);
});

it.each([
  [90_061, "1 day, 1 hours, 1 minutes"],
  [59, "0 days, 0 hours, 0 minutes"],
  [0, ""],
])("tells an uptime of %i seconds", (seconds, text) => {
  expect(uptimeText(server({}, { Uptime: String(seconds) }))).toBe(text);
});

it.each([
  [30, "less than a minute ago"],
  [61 * 60, "1 hour ago"],
  [50 * 3600, "2 days ago"],
])("tells an age of %i seconds", (seconds, text) => {
  expect(ageText(0, seconds * 1000)).toBe(text);
});
