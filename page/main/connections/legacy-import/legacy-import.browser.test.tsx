import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import type { LegacyDiscovery, LegacyImportReport } from "../../../../protocol/legacy-records";
import { PageMessages } from "../../../app/dialogs/page-messages";
import { setUi } from "../../../base";
import { ShellInterface, webSession } from "../../../messaging";
import { signIn } from "../../../messaging/testing/sign-in";
import { LegacyConfigurationImportPanel } from "./legacy-import-panel";

const { legacy } = ShellInterface;
const found: LegacyDiscovery = {
  davenloft: { connectionsPending: true, connectionCount: 2, issues: [] },
  projects: {
    sources: [{ id: "a", label: "Here", projectCount: 1, issueCount: 0, copyPending: true }],
    sshKeyCount: 1,
    issues: [],
  },
};
const report: LegacyImportReport = {
  phase: "davenloftConnections",
  imported: 2,
  merged: 0,
  skipped: 0,
  warnings: [],
  failed: [],
};

const discover = vi.spyOn(legacy, "discover");
const importConnections = vi.spyOn(legacy, "importDiscoveredDavenloftConnections");
const importProjects = vi.spyOn(legacy, "importMigrationAssistantProjects");
const onConnectionsImported = vi.fn();

beforeEach(async () => {
  vi.resetAllMocks();
  await signIn();
  discover.mockResolvedValue(found);
  importConnections.mockResolvedValue(report);
});
afterEach(() => userEvent.keyboard("{Escape}"));

setUi(new PageMessages({ notificationCenter: () => null, passwordDialog: () => null }));

const show = () =>
  render(<LegacyConfigurationImportPanel onConnectionsImported={onConnectionsImported} />);
const button = (name: string) => page.getByRole("button", { name, exact: true });
const box = (name: string) => page.getByRole("checkbox", { name });
const text = (content: string) => page.getByText(content, { exact: true });

it("imports what was chosen, with the keyboard, and looks again", async () => {
  await show();
  await expect.element(text("2 connections")).toBeVisible();
  (button("Review and Import…").element() as HTMLElement).focus();
  await userEvent.keyboard("{Enter}{Enter}");
  await box("Copy SSH keys for jump host instances").click();
  const deletesKeys = box("Delete original SSH keys after copying");
  await expect.element(deletesKeys).not.toBeChecked();
  await expect.element(deletesKeys).toHaveAttribute("aria-disabled", "true");
  importProjects.mockImplementation(async () => {
    discover.mockResolvedValue({});
    const cleanup = { deleted: 1, retained: 1, failed: [] };
    return [{ ...report, phase: "migrationAssistantProjects", sourceId: "a", cleanup }];
  });
  await button("Next >").click();
  await expect.element(text("Import 1 Migration Assistant project")).toBeVisible();
  await button("Import").click();
  await expect.element(text("Migration Assistant (Here)")).toBeVisible();
  await expect.element(text("1 source item deleted; 1 retained.")).toBeVisible();
  expect(importProjects).toHaveBeenCalledWith({
    sourceIds: ["a"],
    deleteSources: true,
    copySshKeys: false,
    deleteSshKeys: false,
  });
  expect(onConnectionsImported).toHaveBeenCalledOnce();
  await button("Close").last().click();
  await expect.element(text("Configuration Import")).not.toBeInTheDocument();
});

it("stops after a page with failures, and shows why", async () => {
  const failed = [{ item: "connections.xml", message: "It is damaged." }];
  importConnections.mockResolvedValue({ ...report, imported: 0, failed });
  await show();
  await button("Review and Import…").click();
  await button("Next >").click();
  await button("Next >").click();
  await button("Import").click();
  await expect.element(text("connections.xml: It is damaged.")).toBeVisible();
  expect(importProjects).not.toHaveBeenCalled();
  expect(onConnectionsImported).not.toHaveBeenCalled();
  await button("Close").last().click();

  importConnections.mockRejectedValue(new Error("The disk is full."));
  await button("Review and Import…").click();
  await button("Next >").click();
  await box("Import Migration Assistant projects and SSH keys").click();
  await button("Next >").click();
  await button("Import").click();
  await expect.element(text("The disk is full.")).toBeVisible();
  await expect.element(text("No import actions were completed.")).toBeVisible();
  await button("Close").last().click();
});

it("goes for good when dismissed, and offers to look again after a failure", async () => {
  discover.mockRejectedValueOnce(new Error("No answer."));
  const { unmount } = await show();
  await expect.element(page.getByText("previous applications: No answer.")).toBeVisible();
  await button("Retry").click();
  await button("Review and Import…").click();
  await box("Import Ostra Davenloft 8 connections").click();
  await button("Next >").click();
  await box("Import Migration Assistant projects and SSH keys").click();
  await button("Next >").click();
  await expect.element(text("Nothing to import")).toBeVisible();
  await button("Close").last().click();
  await button("Close").click();
  await expect.element(button("Review and Import…")).not.toBeInTheDocument();
  const profile = () => ShellInterface.users.getProfile(webSession.currentProfileId);
  await expect.poll(async () => JSON.stringify(await profile())).toContain('"dismissed":true');
  await unmount();
  await show();
  await expect.poll(() => discover.mock.calls.length).toBe(3);
  await expect.element(button("Review and Import…")).not.toBeInTheDocument();
});
