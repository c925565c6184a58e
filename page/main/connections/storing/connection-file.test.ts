import { expect, it } from "vitest";
import { type ConnectionDetails, DBType } from "../../../base";
import { readConnectionFile, writeConnectionFile } from "./connection-file";

const connection = (fields: Partial<ConnectionDetails>): ConnectionDetails => ({
  id: 7,
  index: 3,
  dbType: DBType.Ostra,
  caption: "Shop",
  description: "",
  options: {},
  folderPath: "/",
  ...fields,
});

it("writes no secret, however deep it lies", () => {
  const options = {
    user: "ann",
    "ssh-identity-file": "id",
    password: "1",
    sshPassword: "2",
    "ssh-passphrase": "3",
    privateKeyFile: "4",
    "extra-options": {
      "Access-Token": "5",
      "My Option": "kept",
      passwd: "6",
      list: [{ CREDENTIALS: "7" }],
    },
  } as unknown as ConnectionDetails["options"];
  const text = writeConnectionFile([connection({ options })], "/", {});
  expect(JSON.parse(text).connections[0].options).toEqual({
    user: "ann",
    "ssh-identity-file": "id",
    "extra-options": { "My Option": "kept", list: [{}] },
  });
});

it.each([
  ["/A", "/A/B", "/C", "/C/B"],
  ["/A", "/A", "/C", "/C"],
  ["/", "/A/B", "/", "/A/B"],
  ["/A", "/AB", "/C", "/C/AB"],
])("brings what lay in %s as %s to %s as %s", (exported, folderPath, root, imported) => {
  const text = writeConnectionFile([connection({ folderPath })], exported, {});
  expect(readConnectionFile(text, root).connections[0].folderPath).toBe(imported);
});

it("takes no password from a file", () => {
  const options = { user: "ann", password: "theirs", ssh: "joe:x@jump" };
  const text = JSON.stringify({ version: 1, connections: [{ ...connection({}), options }] });
  const [{ options: taken }] = readConnectionFile(text, "/").connections;
  expect(taken).toEqual({ user: "ann", ssh: "joe@jump" });
});

it("reads names as they were typed, and drops what is no tag", () => {
  const { connections, connectionTags } = readConnectionFile(
    JSON.stringify({
      version: 1,
      connectionTags: { " my_Tag ": " #ff2d55 ", blank: " ", "": "#000000", number: 1 },
      connections: [{ ...connection({}), folderPath: "B/", tags: [1, "my_Tag"] }],
    }),
    "/",
  );
  expect(connectionTags).toEqual({ my_Tag: "#ff2d55" });
  expect(connections).toEqual([
    { ...connection({ folderPath: "/B", tags: ["my_Tag"] }), id: -1, index: -1 },
  ]);
});

it.each([
  ["another version", { version: "1", connections: [] }],
  ["no list", { version: 1 }],
  ["one bad connection", { version: 1, connections: [connection({}), { caption: "x" }] }],
  [
    "a number for a name",
    { version: 1, connections: [{ ...connection({}), options: { host: 5 } }] },
  ],
  [
    "a record for an editor",
    { version: 1, connections: [{ ...connection({}), settings: { defaultEditor: {} } }] },
  ],
  ["a list of nothing", { version: 1, connections: [null] }],
  ["no record", null],
])("refuses a file with %s", (_, content) => {
  expect(() => readConnectionFile(JSON.stringify(content), "/")).toThrow(
    "Invalid connection export file.",
  );
});
