import { afterEach, beforeEach, expect, it } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import type { BackupStatus, RestoreResult } from "../../../protocol/backup-records";
import { DialogHost } from "../../app/dialogs/dialog-host";
import { PageMessages } from "../../app/dialogs/page-messages";
import { type ConnectionDetails, setUi } from "../../base";
import type { ConnectionPage } from "../../main/documents/open-document";
import { ShellInterface } from "../../messaging";
import { RavelinBackupPage, type RavelinBackupState } from "./backup-page";
import { ravelinBackupPage } from "./ravelin-backup-page";
import { activity, backupStatus, profile } from "./testing/samples";

let status: BackupStatus;
/** Answers of the backend by command; a command without one fails. */
let answers: Record<string, (...values: never[]) => unknown>;
let sent: unknown[][];
let saved: RavelinBackupState;
let unmount: (() => unknown) | undefined;
/** What the way back to the server waits for. */
let returning: Promise<void> | undefined;

const tolm = new Proxy({} as Record<string, unknown>, {
  get:
    (_, name: string) =>
    async (...values: never[]) => {
      if (name !== "getStatus" && name !== "getRestoreProgress") sent.push([name, ...values]);
      if (!answers[name]) throw new Error(`No ${name}.`);
      return answers[name](...values);
    },
});

const show = async (more: { isOffline?: boolean; details?: Partial<ConnectionDetails> } = {}) => {
  const { details, isOffline = false } = more;
  const connection = {
    details: { id: 7, options: {}, ...details } as ConnectionDetails,
    isOffline,
    backend: { moduleSessionId: isOffline ? undefined : "session" },
  };
  const screen = await render(
    <div style={{ display: "flex", width: 1100, height: 700 }}>
      <RavelinBackupPage
        connection={connection}
        savedState={saved}
        onStateChange={(part) => Object.assign(saved, part)}
        signedIn={(ask) => ask()}
        reconnect={async () => {
          await returning;
          Object.assign(connection, { isOffline: false, backend: { moduleSessionId: "session" } });
        }}
      />
      <DialogHost />
    </div>,
  );
  unmount = screen.unmount;
};

const button = (name: string) => page.getByRole("button", { name, exact: true });
const press = (name: string) => button(name).click();
const rowOf = (text: string) => page.getByRole("row").filter({ hasText: text });
const chooseFor = async (row: string, command: string) => {
  await rowOf(row).click({ button: "right" });
  await page.getByRole("menuitem", { name: command }).click();
};

beforeEach(() => {
  status = backupStatus();
  sent = [];
  saved = {};
  returning = undefined;
  answers = {
    getSetupState: () => ({ status, needsSetup: false, backupHomePath: "/home/ann/backups" }),
    getStatus: () => status,
  };
  setUi(new PageMessages({ notificationCenter: () => null, passwordDialog: () => null }));
  Object.defineProperty(ShellInterface, "tolm", { configurable: true, get: () => tolm });
});
afterEach(() => unmount?.());

it("sets the tool up from nothing, one valid step after the other", async () => {
  const ok = { message: "Fine.", tone: "ok" };
  let missingGrants = ["BACKUP_ADMIN"];
  const account = (passwordStored: boolean) => ({
    valid: passwordStored && missingGrants.length === 0,
    exists: true,
    passwordStored,
    missingGrants,
    status: ok,
  });
  const setupState = { needsSetup: true, ostrabackupExists: true, status: { configured: false } };
  const stored = { id: 7, caption: "Newer", options: {}, settings: { mine: 1 } };
  let updated: unknown;
  Object.defineProperty(ShellInterface, "dbConnections", {
    configurable: true,
    get: () => ({
      getDbConnection: async () => stored,
      updateDbConnection: async (_profile: number, record: unknown) => {
        updated = record;
      },
    }),
  });
  Object.assign(answers, {
    getSetupState: () => setupState,
    validateLocalBackupAccess: () => ({ valid: true }),
    validateBackupHome: () => ({ valid: false, exists: false, status: { ...ok, tone: "warn" } }),
    createBackupHome: () => ({ valid: true, exists: true, status: ok, backupHomePath: "/h" }),
    validateBackupOstraUser: () => ({ valid: false, exists: false, passwordStored: false }),
    createBackupOstraUser: () => account(false),
    fixBackupOstraUser: () => {
      missingGrants = [];
      return account(false);
    },
    resetBackupOstraUserPassword: () => account(true),
    applySetup: () => ({ configured: true, status, backupHomePath: "/h" }),
  });
  await show();
  await press("Next");
  await press("Next");
  await expect.element(button("Next")).toHaveAttribute("aria-disabled", "true");
  await press("Create");
  await press("Next");
  await press("Create User");
  await press("Fix Account");
  await expect.element(button("Finish")).toHaveAttribute("aria-disabled", "true");
  await press("Reset to Random Password");
  await press("Finish");
  await expect.element(page.getByRole("heading", { name: "Backup Jobs" })).toBeVisible();
  expect(sent.slice(1)).toEqual([
    ["validateLocalBackupAccess", "session"],
    ["validateBackupHome", "session", "~/backups"],
    ["createBackupHome", "session", "~/backups"],
    ["validateBackupOstraUser", "session", "/h", "ostrabackup@localhost"],
    ["createBackupOstraUser", "session", "/h", "ostrabackup@localhost"],
    ["fixBackupOstraUser", "session", "/h", "ostrabackup@localhost"],
    ["resetBackupOstraUserPassword", "session", "/h", "ostrabackup@localhost", undefined],
    ["applySetup", "session", "/h", "ostrabackup@localhost"],
  ]);
  const ravelinBackup = {
    ostrabackupPath: "",
    backupHomePath: "/h",
    backupUser: "ostrabackup@localhost",
  };
  expect(updated).toEqual({ ...stored, settings: { mine: 1, ravelinBackup } });
});

it("starts the selected job, though others come before it, and none while one runs", async () => {
  const weekly = { ...profile, uuid: "weekly", label: "Weekly" };
  status = backupStatus({ profiles: [profile, weekly] });
  answers.startProfileExecution = () => {
    status = { ...status, recentActivity: [activity("", { status: "Running" })] };
    return status;
  };
  await show();
  await rowOf("Weekly").click();
  status = backupStatus({ profiles: [{ ...profile, uuid: "new", label: "A" }, profile, weekly] });
  await expect.element(page.getByText("A", { exact: true })).toBeVisible();
  await press("Start Backup");
  await expect.element(button("Start Backup")).toHaveAttribute("aria-disabled", "true");
  expect(sent.at(-1)).toEqual([
    "startProfileExecution",
    "session",
    "/home/ann/backups",
    "weekly",
    "full",
  ]);
  status = backupStatus({ profiles: [profile, weekly] });
  await expect.element(button("Start Backup")).not.toHaveAttribute("aria-disabled");
  await unmount?.();
  await show();
  await expect.element(rowOf("Weekly")).toHaveAttribute("aria-selected", "true");
});

it("says that the backups are away, and shows them once they are back", async () => {
  const { getSetupState } = answers;
  answers.getSetupState = () => ({ status: null, needsSetup: true, ostrabackupExists: true });
  answers.getStatus = () => {
    throw new Error("The disk is away.");
  };
  const { getStatus } = answers;
  const reason = page.getByText("The disk is away.");
  await show();
  await expect.element(reason).toBeVisible();
  Object.assign(answers, { getSetupState, getStatus: () => status });
  await expect.element(button("Start Backup")).toBeVisible();
  await expect.element(reason).not.toBeInTheDocument();
  answers.getStatus = getStatus;
  await expect.element(reason).toBeVisible();
  await expect.element(button("Start Backup")).toBeVisible();
  answers.getStatus = () => status;
  await expect.element(reason).not.toBeInTheDocument();
});

it("drops what was known before a backup was deleted", async () => {
  status = backupStatus({ recentActivity: [activity("one"), activity("two", { size: "7 KB" })] });
  const late = Promise.withResolvers<BackupStatus>();
  let isAsked = false;
  await show();
  await expect.element(page.getByText("7 KB")).toBeVisible();
  answers.getStatus = () => {
    isAsked = true;
    return late.promise;
  };
  const before = status;
  await expect.poll(() => isAsked).toBe(true);
  answers.deleteBackup = () => backupStatus();
  await chooseFor("7 KB", "Delete Backup...");
  await press("Cancel");
  expect(sent.filter(([name]) => name === "deleteBackup")).toEqual([]);
  await chooseFor("7 KB", "Delete Backup...");
  await press("Delete");
  await expect.element(page.getByText("7 KB")).not.toBeInTheDocument();
  answers.getStatus = () => backupStatus();
  late.resolve(before);
  await late.promise;
  await expect.element(page.getByText("7 KB")).not.toBeInTheDocument();
  expect(sent.at(-1)).toEqual(["deleteBackup", "/home/ann/backups", "two"]);
});

it("refuses a storage directory outside the home, and keeps what is typed", async () => {
  await show();
  await press("New Job");
  await page.getByLabelText("Backup Profile Name").fill("Hourly");
  await page.getByRole("tab", { name: "Storage" }).click();
  const directory = page.getByLabelText(/^Backup Storage Directory/);
  await directory.fill("../my ");
  await expect.element(directory).toHaveValue("../my ");
  await page.getByRole("tab", { name: "Comments" }).click();
  await press("Save");
  await expect.element(directory).toBeVisible();
  expect(sent.map(([name]) => name)).toEqual(["getSetupState"]);
  const hourly = { ...profile, uuid: "hourly", label: "Hourly" };
  answers.getStatus = answers.saveProfile = () => backupStatus({ profiles: [hourly, profile] });
  await directory.fill("/my/hours");
  await page.getByLabelText("Backup Profile Name").click();
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  await expect.element(rowOf("Hourly")).toHaveAttribute("aria-selected", "true");
  expect(sent.at(-1)).toMatchObject([
    "saveProfile",
    "session",
    "/home/ann/backups",
    {
      label: "Hourly",
      destination: "/home/ann/backups/my/hours",
      configPath: null,
      partial: false,
    },
  ]);
});

it("restores without a server, cannot be closed meanwhile, and goes on after an abort", async () => {
  let ending = Promise.withResolvers<Partial<RestoreResult>>();
  Object.assign(answers, {
    readBackupContent: () => ({ gtidExecuted: "uuid:1-9" }),
    restoreBackup: () => ending.promise,
    getRestoreProgress: () => ({ state: "running", output: "copying shop" }),
    abortBackupRestore: () => ending.resolve({ succeeded: false, message: "Aborted." }) ?? {},
  });
  await show({ isOffline: true });
  await expect.element(button("Start Backup")).toHaveAttribute("aria-disabled", "true");
  await chooseFor("18 MB", "Restore Backup...");
  await expect.element(page.getByText("uuid:1-9")).toBeVisible();
  await press("Restore");
  await expect
    .element(page.getByLabelText("Ostra Ravelin Backup output"))
    .toHaveValue("copying shop");
  await userEvent.keyboard("{Escape}");
  const place = { changed() {}, page: { remembered: { ravelinBackup: saved } } as ConnectionPage };
  const document = ravelinBackupPage(place);
  expect(await document.mayLeave?.()).toBe(false);
  await press("Abort");
  await expect.element(page.getByText("Aborted.")).toBeVisible();
  expect(await document.mayLeave?.()).toBe(true);
  ending = Promise.withResolvers();
  await page.getByText(/^Force restore on retry/).click();
  await press("Retry");
  // The next poll tells the same.
  status = backupStatus({ recentActivity: [] });
  ending.resolve({ succeeded: true, status });
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  await expect.element(page.getByText("No recent activity.")).toBeVisible();
  // A restore starts the server.
  await expect.element(page.getByText("The server is not running.")).not.toBeInTheDocument();
  const restores = sent.filter(([name]) => name === "restoreBackup");
  expect(restores.map(([, home, id, , force]) => [home, id, force])).toEqual([
    ["~/backups", "one", false],
    ["~/backups", "one", true],
  ]);
  expect(new Set(restores.map(([, , , operation]) => operation)).size).toBe(2);
});

it("goes on while its page is closed, and shows there what has come", async () => {
  const answer = Promise.withResolvers<unknown>();
  answers.verifyBackup = () => answer.promise;
  await show();
  await chooseFor("18 MB", "Verify");
  await expect.poll(() => sent.at(-1)?.[0]).toBe("verifyBackup");
  await unmount?.();
  answer.resolve({ displayName: "log", content: "All pages are sound.", warnings: [] });
  await show();
  await expect.element(page.getByText("All pages are sound.")).toBeVisible();
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  await unmount?.();
  await show();
  expect(page.getByRole("dialog").query()).toBeNull();
});

it("restores a server that has gone down since, says no longer that it has, but why it stays closed", async () => {
  delete answers.getSetupState;
  Object.assign(answers, {
    readBackupContent: () => ({}),
    restoreBackup: () => ({ succeeded: true, status }),
  });
  const way = Promise.withResolvers<void>();
  returning = way.promise;
  await show();
  await expect.element(page.getByText("No getSetupState.")).toBeVisible();
  await chooseFor("18 MB", "Restore Backup...");
  await press("Restore");
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  await expect.element(page.getByText("No getSetupState.")).not.toBeInTheDocument();
  way.reject(new Error("Access denied"));
  await expect.element(page.getByText("Access denied")).toBeVisible();
});

it.each([
  ["is replaced", false, "the target data directory must be empty"],
  ["keeps what is not in the backup", true, "all other tables stay"],
])("tells before a restore that the data directory %s", async (_, partial, text) => {
  answers.readBackupContent = () => ({ partial });
  await show();
  await chooseFor("18 MB", "Restore Backup...");
  await expect.element(page.getByText(text)).toBeVisible();
  expect(page.getByText("must be empty").elements()).toHaveLength(partial ? 0 : 1);
});

it.each([
  ["a server elsewhere", { details: { useSSH: true } }, /Current connection target: SSH tunnel/],
  ["a home that cannot be read", {}, "No getSetupState."],
])("tells about %s", async (_, more, text) => {
  answers = {};
  await show(more);
  await expect.element(page.getByText(text)).toBeVisible();
});
