import { expect, it } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { EntityType } from "../../app";
import type { Workplace } from "../documents/workplace";
import { WorkspaceTabs } from "./workspace-tabs";

it("keeps the other tabs when a document cannot be drawn, and draws it when asked again", async () => {
  let isBroken = true;
  const draw = () => {
    if (isBroken) throw new Error("No such column");
    return "all is well";
  };
  const tabs = ["Server Status", "User Accounts"].map((caption) => ({
    entry: { id: caption, caption, type: EntityType.AdminPage },
    document: { render: draw },
  }));
  const workplace = { tab: tabs[0], workspace: { id: "1", tabs } } as unknown as Workplace;
  await render(<WorkspaceTabs workplace={workplace} />);
  await expect
    .element(page.getByText("Server Status cannot be shown: No such column"))
    .toBeVisible();
  await expect.element(page.getByRole("tab", { name: "User Accounts" })).toBeVisible();
  isBroken = false;
  await page.getByText("Try Again").click();
  await expect.element(page.getByText("all is well")).toBeVisible();
});
