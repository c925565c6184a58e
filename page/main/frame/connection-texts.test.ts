import { expect, it } from "vitest";
import { type ConnectionDetails, DBType } from "../../base";
import { sessionTexts, targetText, versionText } from "./connection-texts";

const server = (options: ConnectionDetails["options"], other = {}) =>
  ({ caption: "Prod", dbType: DBType.Ostra, options, ...other }) as ConnectionDetails;
const sqlite = server({}, { dbType: DBType.Sqlite, version: 34500 });

it.each([
  [server({ user: "root", host: "server1", port: 3307 }), "root@server1:3307"],
  [server({ user: "root", host: "server1", port: 3306, ssh: "jump" }), "root@server1:3306 (SSH)"],
  [server({ user: "root", socket: "/tmp/s", port: 3306 }), "root"],
  [server({ host: "server1" }, { useQUOR: true }), "server1 (Bastion)"],
  [server({}), ""],
  [sqlite, "Prod"],
])("says whom %j talks to: %s", (details, text) => {
  expect(targetText(details)).toBe(text);
});

it.each([
  [server({}, { version: 80400, versionComment: "Ostra" }), "Ostra 8.4.0"],
  [server({}, { version: 80400, versionComment: " Source " }), "Source (8.4.0)"],
  [server({}, { version: 90512 }), "Ostra 9.5.12"],
  [server({}, { versionComment: "Source" }), "Source"],
  [server({}), ""],
  [sqlite, "SQLite 3.45.0"],
])("names the server of %j %s", (details, text) => {
  expect(versionText(details)).toBe(text);
});

it("tells the sessions that are known", () => {
  const ids = { userConnectionId: 12, serviceConnectionId: undefined };
  expect(sessionTexts(ids)).toEqual({ badge: "Conn: U:12", info: "User connection ID: 12" });
  expect(sessionTexts({ ...ids, userConnectionId: undefined })).toBeUndefined();
});
