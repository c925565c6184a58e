import type { ReactNode } from "react";
import { beforeAll, expect, it } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { DialogHost } from "../../app/dialogs/dialog-host";
import { DBType, setUi, type UiLayer } from "../../base";
import type { ConnectionEntryImpl } from "../../main/connections/tree/connection-entry";
import type { ConnectionPage } from "../../main/documents/open-document";
import { openConnection } from "../../main/workspaces/testing/open-connection";
import { tarnpoolNavigator } from "./tarnpool-navigator";
import { TarnpoolPage } from "./tarnpool-page";
import { TarnpoolState } from "./tarnpool-state";

setUi({ setStatusBarMessage: () => {} } as unknown as UiLayer);

let connection: ConnectionEntryImpl;
beforeAll(async () => {
  connection = await openConnection(DBType.Ostra);
});

async function show(state: TarnpoolState) {
  return showPage(<TarnpoolPage state={state} toolbar={{ navigation: [], auxiliary: [] }} />);
}

function showPage(content: ReactNode) {
  return render(
    <div style={{ display: "flex", width: 1180, height: 780 }}>
      {content}
      <DialogHost />
    </div>,
  );
}

const tab = (name: string) => page.getByRole("tab", { name }).click();
const box = (name: string) => page.getByRole("checkbox", { name, exact: true });
const cell = (name: string) => page.getByRole("gridcell", { name });

it("leads from an object of the storage to a table, and back", async () => {
  const state = new TarnpoolState(connection.backend);
  const { unmount } = await show(state);
  await tab("Load into Tarnpool");
  await page.getByText("documents", { exact: true }).click();
  await box("shipping").click();
  await box("returns.txt").click();
  const name = page.getByRole("textbox", { name: "Vector Store Table Name" });
  await expect.element(name).toHaveValue("documents");
  await name.fill("rules");
  await box("shipping").click();
  await expect.element(box("shipping")).not.toBeChecked();

  // The page may go meanwhile, and begins where the user has left it.
  await unmount();
  await show(state);
  await expect.element(box("returns.txt")).toBeChecked();
  await expect.element(name).toHaveValue("rules");
  await page.getByText("Start Loading Task").click();
  await expect.element(cell("rules").first()).toBeVisible();
  await expect.element(cell("Loading rules")).toBeVisible();

  await cell("rules").first().click();
  await page.getByRole("button", { name: "Delete Tables" }).click();
  await page.getByRole("button", { name: "Yes" }).click();
  await expect
    .element(page.getByText("There are no Tarnpool tables in the schema yet."))
    .toBeVisible();
});

it("shows a new schema in the side bar, too", async () => {
  const document = tarnpoolNavigator({ connection } as ConnectionPage);
  await showPage(document.render({ navigation: [], execution: [], editor: [], auxiliary: [] }));
  await tab("Load into Tarnpool");
  await page.getByRole("button", { name: "Add Schema" }).click();
  await userEvent.keyboard("letters{Enter}");
  await expect
    .poll(() => connection.schemaEntries.map(({ caption }) => caption))
    .toContain("letters");
});

it("keeps the path of the target while a folder is typed behind it", async () => {
  const state = new TarnpoolState(connection.backend);
  await show(state);
  await tab("Upload to Object Storage");
  await box("backups").click();
  const path = page.getByRole("textbox", { name: "Path" });
  await expect.element(path).toHaveValue("backups/");
  await path.click();
  await userEvent.keyboard("{Home}x{End}new{Tab}");
  await expect.element(path).toHaveValue("backups/new/");
  await box("documents").click();
  await expect.element(path).toHaveValue("documents/");
  await expect.element(box("backups")).not.toBeChecked();
});
