import { afterEach, expect, it } from "vitest";
import type { BackupAccountValidation } from "../../../../protocol/backup-records";
import { setUi, type UiLayer, ui } from "../../../base";
import type { ShellInterface } from "../../../messaging";
import { accountAction } from "./account-rules";
import { BackupSetup } from "./backup-setup";

const ok = { message: "Fine.", tone: "ok" } as const;
const validHome = { valid: true, exists: true, status: ok, backupHomePath: "/h" };
const configuration = { ostrabackupPath: "", backupHomePath: "/h", backupUser: "ann@%" };
const formerUi = ui;

const setupWith = (tolm: object) =>
  new BackupSetup(configuration, "one", () => {}, tolm as typeof ShellInterface.tolm);

afterEach(() => setUi(formerUi));

it("does one thing at a time, and forgets what was said to another session", async () => {
  const asked: string[] = [];
  let answer = (_home: typeof validHome) => {};
  const setup = setupWith({
    validateBackupHome: (session: string) => {
      asked.push(session);
      return new Promise((resolve) => {
        answer = resolve;
      });
    },
    validateLocalBackupAccess: () => asked.push("access"),
  });
  const check = setup.checkHome();
  await setup.checkAccess();
  setup.changeSession("two");
  answer(validHome);
  await check;
  expect(setup.validHome).toBeUndefined();
  setup.checkWhatIsDue(["home"]);
  answer(validHome);
  await expect.poll(() => setup.validHome).toBe("/h");
  expect(asked).toEqual(["one", "two"]);
});

it("hands a typed password on and keeps none, also when it is refused", async () => {
  const sent: unknown[] = [];
  setUi({
    requestPassword: async () => "s3cret",
    showErrorMessage: async (text: string) => sent.push(text),
  } as unknown as UiLayer);
  const setup = setupWith({
    validateBackupHome: async () => validHome,
    validateBackupOstraUser: async (...values: unknown[]) => {
      sent.push(values);
      throw new Error("Access denied");
    },
  });
  await setup.checkHome();
  await setup.inputPassword();
  expect(sent).toEqual([
    ["one", "/h", "ann@%", "s3cret"],
    "Cannot validate backup account: Access denied",
  ]);
  expect(JSON.stringify(setup)).not.toContain("s3cret");
  expect(accountAction(setup)).toBe("check");
});

const account: BackupAccountValidation = {
  valid: false,
  exists: true,
  passwordStored: false,
  missingGrants: [],
  passwordStatus: ok,
  status: ok,
};

it.each<[Partial<BackupAccountValidation>, string | undefined]>([
  [{ exists: false, missingGrants: ["RELOAD"] }, "create"],
  [{ missingGrants: ["RELOAD"], passwordStored: true }, "fix"],
  [{}, "password"],
  [{ passwordStored: true }, "check"],
  [{ passwordStored: true, valid: true }, undefined],
])("offers for an account with %j: %s", async (part, action) => {
  const setup = setupWith({
    validateBackupHome: async () => validHome,
    validateBackupOstraUser: async () => ({ ...account, ...part }),
  });
  await setup.checkHome();
  await setup.checkAccount();
  expect(accountAction(setup)).toBe(action);
  setup.configure({ backupUser: "eve@%" });
  expect(accountAction(setup)).toBe("use");
});
