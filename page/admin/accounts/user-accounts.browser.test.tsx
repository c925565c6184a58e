import { afterEach, beforeEach, expect, it } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { DialogHost } from "../../app/dialogs/dialog-host";
import { DialogType, sleep } from "../../base";
import { type Account, accountKey } from "./account";
import type { UnopenedDialog } from "./account-dialogs";
import type { UserAccountOptions } from "./account-form";
import { UserAccounts } from "./user-accounts";

let accounts: Account[];
let sent: UserAccountOptions[];
let failure: Error | undefined;
/** What the details of an account wait for. */
let loading: Promise<void> | undefined;
let unopened: UnopenedDialog;
let unmount: (() => unknown) | undefined;

const account = (user: string, more: Partial<Account> = {}): Account => ({
  id: accountKey(user, "%"),
  user,
  host: "%",
  plugin: "caching_sha2_password",
  accountLocked: false,
  temporarilyLocked: false,
  passwordExpired: false,
  sslOptions: null,
  roles: [],
  defaultRoles: [],
  isRole: false,
  globalPrivileges: [],
  schemaPrivileges: {},
  tablePrivileges: [],
  routinePrivileges: [],
  columnPrivileges: [],
  partialRevokes: {},
  ...more,
});

const save = async (options: UserAccountOptions) => {
  if (failure) throw failure;
  sent.push(options);
  if (!accounts.some(({ user }) => user === options.user)) accounts.push(account(options.user));
  return { generatedPassword: options.randomPassword ? "chosen" : null };
};

const backend = {
  listOstraUsers: async () => [...accounts],
  listOstraAuthenticationPlugins: async () => ["caching_sha2_password"],
  getOstraCreateUserDefaults: async () => ({ passwordLifetime: 90 }),
  isPartialRevokesEnabled: async () => false,
  executeService: async () => ({ rows: [] }),
  getOstraUser: async (user: string, host: string) => {
    await loading;
    return { user, host, plugin: "x" };
  },
  createOstraUser: save,
  updateOstraUser: save,
};

const press = (name: string) => page.getByRole("button", { name, exact: true }).click();
const typedPasswords = () =>
  Array.from(
    document.querySelectorAll<HTMLInputElement>("input[type=password]"),
    (one) => one.value,
  );

const show = async () => {
  const screen = await render(
    <div style={{ display: "flex", width: 1100, height: 600 }}>
      <UserAccounts
        backend={backend as never}
        toolbar={{ navigation: [], auxiliary: [] }}
        unopened={unopened}
      />
      <DialogHost />
    </div>,
  );
  unmount = screen.unmount;
  await expect.element(page.getByText("3 accounts")).toBeVisible();
};

beforeEach(async () => {
  accounts = [account("ann"), account("", { passwordExpired: true }), account("bob")];
  sent = [];
  failure = undefined;
  loading = undefined;
  unopened = {};
  await show();
});
afterEach(() => unmount?.());

it("creates an account, keeps the form after a failure, and shows a chosen password once", async () => {
  await press("Create user");
  await page.getByPlaceholder("<enter user name>").fill(" eve ");
  await page.getByPlaceholder("<enter password>").fill("one");
  await press("OK");
  await expect.element(page.getByText("The password confirmation does not match")).toBeVisible();
  await page.getByPlaceholder("<confirm password>").fill("one");
  await page.getByText("Random Password").click();
  failure = new Error("No.");
  await press("OK");
  await expect.element(page.getByPlaceholder("<enter user name>")).toHaveValue(" eve ");
  failure = undefined;
  await press("OK");
  await press("Show password");
  await expect
    .element(page.getByRole("textbox", { name: "Generated Password" }))
    .toHaveValue("chosen");
  expect(sent).toMatchObject([
    { user: "eve", host: "%", authString: null, randomPassword: true, passwordLifetime: null },
  ]);
  await page.getByText("Close", { exact: true }).click();
  await expect.element(page.getByText("4 accounts")).toBeVisible();
  expect(document.body.innerHTML).not.toContain("chosen");
  await press("Create user");
  await expect.poll(typedPasswords).toEqual(["", ""]);
});

it("asks before it makes an account without a password, and shows it whatever was searched for", async () => {
  await page.getByPlaceholder("Search users").fill("ann");
  await expect.element(page.getByText("1 of 3 accounts")).toBeVisible();
  await press("Create user");
  await page.getByPlaceholder("<enter user name>").fill("eve");
  await press("OK");
  await press("No");
  expect(sent).toEqual([]);
  await press("OK");
  await press("Yes");
  await expect.poll(() => sent).toMatchObject([{ user: "eve", authString: "" }]);
  await expect.element(page.getByText("4 accounts", { exact: true })).toBeVisible();
});

it("shows those whose password has expired, and edits the one without a name", async () => {
  await press("Expired Accounts: 1 of 3");
  await expect.element(page.getByText("1 of 3 accounts")).toBeVisible();
  await page.getByRole("gridcell", { name: "EXPIRED" }).dblClick();
  await page.getByPlaceholder("<comment string>").fill("anonymous");
  await press("Apply");
  await expect.poll(() => sent).toMatchObject([{ user: "", comment: "anonymous", plugin: null }]);
});

it("opens a dialog on its page, also when that was left while it loaded", async () => {
  const { promise, resolve } = Promise.withResolvers<void>();
  loading = promise;
  await page.getByRole("gridcell", { name: "bob" }).dblClick();
  await unmount?.();
  resolve();
  await show();
  await expect.element(page.getByPlaceholder("<enter user name>")).toHaveValue("bob");
  await press("Cancel");
  await unmount?.();
  await show();
  expect(page.getByRole("dialog").query()).toBeNull();
});

it("opens a dialog behind a question that was asked while it loaded", async () => {
  const { promise, resolve } = Promise.withResolvers<void>();
  loading = promise;
  await page.getByRole("gridcell", { name: "bob" }).dblClick();
  const parameters = { prompt: "Close the page?", accept: "Close", refuse: "Stay" };
  const answer = DialogHost.showDialog({ id: "close", type: DialogType.Confirm, parameters });
  await expect.element(page.getByText("Close the page?")).toBeVisible();
  resolve();
  // Long enough for what would come at once.
  await sleep(300);
  expect(page.getByPlaceholder("<enter user name>").query()).toBeNull();
  await press("Stay");
  await answer;
  await expect.element(page.getByPlaceholder("<enter user name>")).toHaveValue("bob");
});

it("locks and unlocks in place", async () => {
  await page.getByRole("gridcell", { name: "bob" }).click({ button: "right" });
  await page.getByRole("menuitem", { name: "Lock Account" }).click();
  await expect.element(page.getByRole("gridcell", { name: "LOCKED", exact: true })).toBeVisible();
  await page.getByRole("gridcell", { name: "bob" }).click({ button: "right" });
  await page.getByRole("menuitem", { name: "Unlock Account" }).click();
  await expect
    .poll(() => sent.map((one) => [one.user, one.accountLocked]))
    .toEqual([
      ["bob", true],
      ["bob", false],
    ]);
});
