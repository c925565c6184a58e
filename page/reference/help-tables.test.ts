import { expect, it } from "vitest";
import { loadHelpTables } from "./help-tables";

const hint =
  "[SET_VAR hint](https://docs.example.com/doc/manual/8.0/en/optimizer-hints.html#optimizer-hints-set-var)";
const { find, functions, variables } = await loadHelpTables().then((tables) => ({
  functions: tables.functions,
  variables: tables.variables,
  find: (name: string, isVariable = true) => tables.find(name, isVariable)!.description,
}));

it("holds every name once", () => {
  // A few variables differ only in case.
  const all = [...variables.map(({ name }) => name), ...functions.map(({ name }) => `${name}()`)];
  expect(all.filter((name, index) => all.indexOf(name) < index)).toEqual([]);
});

it.each([
  // A default below the least value, as the server has it.
  ["back_log", "default: `-1`, min: `1`, max: `65535`\n\ndynamic: no, scope: global, "],
  ["ansi", "_**System Variable**_\n\ndynamic: no, scope: , "],
  ["binlog_row_value_options", "(⊕ 8.0.3)\n\ndefault: `''`, valid values:\n\n- `PARTIAL_JSON`\n\n"],
  ["Com_show_slave_status_nonblocking", "_**System Variable**_ (⊕ 5.7.0, ⊗ 5.7.6)\n\n"],
  ["bulk_insert_buffer_size", `scope: global, session, ${hint} supported`],
  ["max_connections", "_**System Variable**_\n\ndefault: `151`\n\ndynamic: yes, scope: global, "],
  // None of them is known.
  ["relay_log_purge", `_**System Variable**_\n\n${hint} not supported`],
])("describes the properties of %s", (name, part) => {
  expect(find(name)[1]).toContain(part);
});

it("declares a variable and leads to its documentation", () => {
  expect(find("sql_mode")[0]).toBe("```ostra\ndeclare @@sql-mode set\n```");
  expect(find("ansi")[0]).toBe("```ostra\ndeclare @@ansi \n```");
  expect(find("OSTRAX_PORT")[2]).toMatch(/#sysvar_ostrax_port\)\]\.$/);
  expect(find("Com_select")[2]).toMatch(/#statvar_Com_xxx\)\]\.$/);
  expect(find("have_partition_engine")[2]).toMatch(/#\)\]\.$/);
  expect(find("character_set_database")[2]).toMatch(/\)\]\.\n\n> /);
});

it("describes a function by its forms and what it gives", () => {
  expect(find("log", false)).toEqual([
    "**LOG**(`B`)\n- `B` (numeric) => the base, or the only number\n\n" +
      "**LOG**(`B`, `X`)\n- `B` (numeric) => the base, or the only number\n- `X` (numeric) => the number\n\n" +
      "returns: numeric",
    expect.stringMatching(/^_\*\*System Function\*\*_\n\nThe natural logarithm/),
  ]);
  expect(find("json_append", false)[1]).toContain(" (⊕ 5.7.8, ⊘ 5.7.9, ⊗ 8.0.0)\n\n");
});
