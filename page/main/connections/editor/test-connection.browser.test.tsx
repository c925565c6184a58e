import { beforeAll, expect, it } from "vitest";
import { setUi, type UiLayer, ui } from "../../../base";
import { signIn } from "../testing/sign-in";
import { newConnectionRecord } from "./connection-record";
import { testConnection } from "./test-connection";

beforeAll(async () => {
  await signIn();
});

it.each([
  ["root", undefined, true],
  ["nobody", undefined, false],
  ["nobody", "wrong", /Access denied/],
])("tests the account %s with the password %s", async (user, password, outcome) => {
  setUi({ ...ui, requestPassword: async () => password } as UiLayer);
  const record = newConnectionRecord("/", []);
  const test = testConnection({ ...record, options: { ...record.options, user } });
  if (outcome instanceof RegExp) await expect(test).rejects.toThrow(outcome);
  else expect(await test).toBe(outcome);
});
