import { afterEach, expect, it, vi } from "vitest";
import { type ConnectionDetails, DBType } from "../../base";
import { connectionEndpointText, localEndpointKey, versionNumber } from "./connection-endpoints";

afterEach(() => vi.unstubAllGlobals());

const connection = (options: ConnectionDetails["options"], other = {}) =>
  ({ dbType: DBType.Ostra, options, ...other }) as ConnectionDetails;

it.each([
  [connection({ host: "LOCALHOST " }), "tcp:LOCALHOST:3306"],
  [connection({}), "tcp:localhost:3306"],
  [connection({ host: "::1", port: 3307 }), "tcp:::1:3307"],
  [connection({ host: "127.0.0.2" }), undefined],
  [connection({ socket: "/tmp/ostra.sock", "ssh-config-file": "~/.ssh/config" }), undefined],
  [connection({}, { useSSH: true }), undefined],
  [connection({}, { dbType: DBType.Sqlite }), undefined],
])("knows the local server of %j as %s", (details, key) => {
  expect(localEndpointKey(details)).toBe(key);
});

it.each([
  ["Windows NT 10.0", "pipe:Ostra80"],
  ["X11; Linux x86_64", "socket:Ostra80"],
])("names what a server on %s listens on %s", (userAgent, key) => {
  vi.stubGlobal("navigator", { userAgent });
  expect(localEndpointKey(connection({ socket: "Ostra80" }))).toBe(key);
});

it("names an endpoint in one text", () => {
  expect(connectionEndpointText(connection({ user: "ann", host: "db" }))).toBe("ann@db:3306");
  expect(connectionEndpointText(connection({ socket: "/s", port: 1 }))).toBe("@/s:1");
});

it.each([
  ["8.0.24", 80024],
  ["8.4", 80400],
  [" 9 ", 90000],
  ["", 0],
  ["8.0.36-log", Number.NaN],
])("reads the version %j as %d", (text, number) => {
  expect(versionNumber(text)).toBe(number);
});
