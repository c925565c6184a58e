import { expect, it } from "vitest";
import { DBType, setUi, ui } from "../../base";
import type { ExecutionContext } from "../editor/blocks/execution-context";
import { openConnection } from "../workspaces/testing/open-connection";
import { RestSdk } from "./rest-sdk";

it("has the address and the login of the current service, not of the one before", async () => {
  const item = { text: "", show() {}, hide() {}, dispose() {} };
  setUi({ ...ui, createStatusBarItem: () => item, setStatusBarMessage: () => item });
  const connection = await openConnection(DBType.Ostra);
  const use = async (path: string) => {
    await connection.backend.execute(`USE REST SERVICE ${path}`);
    await sdk.refresh();
    const [address] = /https?:\/\/[^/"]+\/(one|two|old)\b/.exec(sdk.code) ?? [];
    return [address?.split("/").at(-1), sdk.code.startsWith("const kaloLoginResult")];
  };
  for (const sql of [
    "CONFIGURE REST METADATA",
    "CREATE REST SERVICE /one",
    "CREATE REST SERVICE /two",
  ]) {
    await connection.backend.execute(sql);
  }
  const sdk = new RestSdk(connection);
  expect(await use("/one")).toEqual(["one", false]);
  sdk.expectLogin({ id: "1", addText: () => {} } as unknown as ExecutionContext);
  const payload = { contextId: "1", loginResult: { authApp: "KALO", jwt: "token" } };
  await sdk.endLogin({ requestId: "", service: "http://localhost/one", payload }, true);
  expect(await use("/two")).toEqual(["two", false]);
  expect(await use("/one")).toEqual(["one", true]);
  await sdk.setServiceUrl("http://localhost/old");
  expect(await use("/one")).toEqual(["old", true]);
  expect(await use("/two")).toEqual(["two", false]);
});
