import { expect, it } from "vitest";
import { bastionMethodCaption, socketMethodCaption, sshMethodCaption } from "../../../app";
import { type ConnectionDetails, ConnectionScheme, DBType, EditorType } from "../../../base";
import { connectionForm, type FormActions } from "./connection-form";
import { portForMethod, tunnelFlags } from "./connection-method";
import {
  connectionFormMessages,
  credentialAddress,
  newConnectionRecord,
  readConnectionForm,
} from "./connection-record";

const choices = { dbTypes: ["Ostra", "Sqlite"], folderPaths: ["/"], tags: { Test: "#32d74b" } };

/** The form as the editor shows it, with some fields changed by the user. */
function formOf(record: ConnectionDetails, edits: Record<string, unknown> = {}) {
  const shown = { ...record, ...tunnelFlags(record) };
  const form = connectionForm(shown, choices, { bastion: {} } as FormActions);
  for (const [path, value] of Object.entries(edits)) {
    const [section, key] = path.split(".");
    form.sections.get(section)!.values[key].value = value as never;
  }
  return form;
}

const stored: ConnectionDetails = {
  ...newConnectionRecord("/", ["New Connection 1", "New Connection 3"]),
  id: 5,
  options: {
    host: "db",
    port: 3307,
    user: "ann",
    scheme: ConnectionScheme.Ostra,
    ssh: "ann@jump:22",
    "ssh-identity-file": "key",
    "extra-options": { my_Option: "x", "Other-Option": "y" },
  },
  settings: { badge: "Test", defaultEditor: EditorType.DbScript, mine: 1 },
};

it("gives back what it was given", () => {
  expect(stored.caption).toBe("New Connection 2");
  expect(readConnectionForm(formOf(stored), stored)).toEqual({
    ...stored,
    useSSH: true,
    tags: ["Test"],
    settings: { defaultEditor: EditorType.DbScript, mine: 1 },
    options: {
      ...stored.options,
      "ssl-mode": "PREFERRED",
      "compression-level": 3,
      "connect-timeout": 0,
      "disable-vantor-check": false,
    },
  });
});

it.each([
  [socketMethodCaption, { socket: "/tmp/s" }],
  ["ostrax", { port: "/tmp/s" }],
  [bastionMethodCaption, { port: "/tmp/s", "ssh-identity-file": "id_rsa_ostra_shell" }],
])("drops what belonged to another method than %s", (method, own) => {
  const edits = { "ostraDetails.scheme": method, "ostraDetails.port": "/tmp/s" };
  const { options, useQUOR, useSSH } = readConnectionForm(formOf(stored, edits), stored);
  const { port, socket, ssh, "ssh-identity-file": key } = options;
  expect({ port, socket, ssh, "ssh-identity-file": key }).toEqual(own);
  expect([useSSH, useQUOR]).toEqual([false, method === bastionMethodCaption]);
  expect(options["extra-options"]).toEqual({ my_Option: "x", "Other-Option": "y" });
});

it("keeps nothing of a server when the connection becomes one to a file", () => {
  const edits = { "general.databaseType": "Sqlite", "sqliteDetails.dbFilePath": "/a.sqlite3" };
  const record = readConnectionForm(formOf(stored, edits), stored);
  expect(record).toMatchObject({ id: 5, dbType: DBType.Sqlite, useSSH: false });
  expect(record.options).toEqual({ dbFile: "/a.sqlite3" });
});

it.each([
  ["ostrax", 3306, 33060],
  ["ostra", 33060, 3306],
  ["ostrax", 3310, 3310],
  ["ostrax", undefined, 33060],
  [sshMethodCaption, 33060, 3306],
])("for %s the port %s becomes %i", (method, port, expected) => {
  expect(portForMethod(method, port)).toBe(expected);
});

it.each([
  [false, { "information.caption": "" }, []],
  [true, { "information.caption": "" }, ["caption"]],
  [false, { "information.caption": "Taken" }, ["caption"]],
  [true, { "information.caption": "Taken", "general.folderPath": "/Test" }, []],
  [true, { "ostraDetails.hostName": "", "ostraDetails.userName": "" }, ["hostName", "userName"]],
  [false, { "ostraDetails.port": -1, "ostraAdvanced.timeout": 1.5 }, ["port", "timeout"]],
  [false, { "ostraDetails.port": 65_536 }, ["port"]],
  [true, { "ostraDetails.scheme": socketMethodCaption, "ostraDetails.port": "/s" }, []],
  [true, { "general.databaseType": "Sqlite" }, ["dbFilePath"]],
  [false, { "general.tags": ["1", "2", "3", "4", "5"] }, ["tags"]],
])("closing %s with %j finds fault with %j", (closing, edits, fields) => {
  expect(Object.keys(connectionFormMessages(closing, formOf(stored, edits), ["Taken"]))).toEqual(
    fields,
  );
});

it.each([
  [{}, "ann@db:3307"],
  [{ "ostraDetails.scheme": socketMethodCaption, "ostraDetails.port": "" }, "ann@localhost"],
  [{ "ostraDetails.hostName": "" }, undefined],
])("files the password of %j under %s", (edits, url) => {
  expect(credentialAddress(formOf(stored, edits))?.url).toBe(url);
});
