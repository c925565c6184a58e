import { afterEach, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { typeWord } from "../../../controls/testing/type-word";
import { requisitions, ShellInterface, ShellInterfaceDbConnection } from "../../../messaging";
import { showCatalogue } from "../../frame/testing/catalogue-page";

let folder: string;
let unmount: () => Promise<void>;
beforeEach(async () => {
  ({ folder, unmount } = await showCatalogue());
  await expect.element(tile("Sample Shop")).toBeVisible();
});
afterEach(() => unmount());

const tile = (caption: string) =>
  page.getByRole("group", { name: "Connections", exact: true }).getByText(caption, { exact: true });
const button = (name: string) => page.getByRole("button", { name, exact: true });
const sideBar = (name: string) => page.getByRole("region", { name });
const menuItem = (name: string) => page.getByRole("menuitem", { name, exact: true });
const press = (keys: string) => userEvent.keyboard(keys);

/** What the backend keeps, by folder. */
async function stored(folderId = 1): Promise<unknown[]> {
  const items = await ShellInterface.dbConnections.listAll(1, folderId);
  return Promise.all(
    items.map(async ({ caption, id, type }) =>
      type === "connection" ? caption : { [caption]: await stored(id) },
    ),
  );
}

it("makes, opens, duplicates, moves and deletes a connection with the keyboard alone", async () => {
  (button("New Connection").first().element() as HTMLElement).focus();
  await press("{Enter}");
  await expect.element(page.getByText("Short label for this database connection")).toBeVisible();
  await press("{Control>}a{/Control}Notes");
  (document.getElementById("databaseType") as HTMLElement).focus();
  await press("{ArrowDown}");
  await expect.element(page.getByText("Database Path")).toBeVisible();
  (document.getElementById("dbFilePath") as HTMLElement).focus();
  await press(`${folder}/notes.sqlite3{Enter}`);
  await expect.element(tile("Notes")).toBeVisible();
  expect(await stored()).toEqual(["Sample Shop", "Notes"]);

  await expect.poll(() => document.activeElement?.textContent).toMatch(/^Notes/);
  (tile("Sample Shop").element().closest(".connectionTile") as HTMLElement).focus();
  await press("n{Enter}");
  await expect.element(page.getByText("An empty document")).toBeVisible();
  await requisitions.execute("showPage");
  await expect.element(tile("Notes")).toBeVisible();
  (tile("Notes").element().closest(".connectionTile") as HTMLElement).focus();

  await press("a");
  await expect.element(menuItem("Duplicate Connection…")).toBeVisible();
  await press("{ArrowDown}{ArrowDown}{ArrowDown}{Enter}");
  await expect.element(page.getByText("Short label for this database connection")).toBeVisible();
  await press("{Enter}");
  await expect
    .element(page.getByText("A connection with that caption exists already"))
    .toBeVisible();
  await press("{End} 2{Enter}");
  await expect.element(tile("Notes 2")).toBeVisible();

  await expect.poll(() => document.activeElement?.textContent).toMatch(/^Notes 2/);
  await press("a");
  await expect.element(menuItem("Move to Folder")).toBeVisible();
  await press("{ArrowDown}{ArrowDown}{ArrowDown}{ArrowDown}{ArrowRight}{Enter}");
  await expect.element(page.getByText("Enter the name of the new folder.")).toBeVisible();
  await press("{Control>}a{/Control}Old{Enter}");
  await expect.element(tile("Old")).toBeVisible();
  await expect.poll(stored).toEqual([{ Old: ["Notes 2"] }, "Sample Shop", "Notes"]);

  (tile("Notes").element().closest(".connectionTile") as HTMLElement).focus();
  typeWord("sample s");
  await press("{ArrowRight}a");
  await expect.element(menuItem("Delete Connection…")).toBeVisible();
  await press("{ArrowUp}{Enter}");
  await expect.element(button("Confirm")).toBeVisible();
  await press("{Tab}{Enter}");
  await expect.poll(stored).toEqual([{ Old: ["Notes 2"] }, "Sample Shop"]);
  await expect.element(tile("Notes")).not.toBeInTheDocument();
  expect(document.activeElement?.textContent).toMatch(/^Sample Shop/);
});

it("leads through folders, and deletes one with all it holds only after asking", async () => {
  const { dbConnections } = ShellInterface;
  await button("New Folder").click();
  await press("{Control>}a{/Control}a/b{Enter}");
  await expect.element(page.getByText('cannot contain "/"')).toBeVisible();
  await press("{Control>}a{/Control}Work{Enter}");
  const empty = page.getByText("This folder is empty.");
  await tile("Work").click();
  // Until it has been read, the folder around it is shown.
  await expect.element(empty).toBeVisible();
  await button("New Folder").click();
  await press("{Control>}a{/Control}EU{Enter}");
  await tile("EU").click();
  await expect.element(empty).toBeVisible();
  await button("Work").click();
  await expect.element(tile("EU")).toBeVisible();
  await expect.element(tile("Sample Shop")).not.toBeInTheDocument();

  await button("Home").click();
  await tile("Work").click({ button: "right" });
  await menuItem("Delete Folder…").click();
  await expect.element(page.getByText("The folder contains 1 subfolder.")).toBeVisible();
  await button("Cancel").click();
  expect(await dbConnections.listAll(1, 1)).toHaveLength(2);

  await tile("Work").click({ button: "right" });
  await menuItem("Delete Folder…").click();
  await button("Delete Folder").click();
  await expect.poll(stored).toEqual(["Sample Shop"]);
});

it("forgets a connection test whose dialog was closed, or whose fields have changed", async () => {
  const test = vi.spyOn(ShellInterfaceDbConnection.prototype, "testConnection");
  test.mockReturnValueOnce(new Promise(() => {}));
  const edit = async () => {
    await tile("Sample Shop").click({ button: "right" });
    await menuItem("Edit Connection…").click();
  };
  await edit();
  await button("Test Connection").click();
  await expect.element(page.getByText("Testing the connection...")).toBeVisible();
  await button("Cancel").click();

  await edit();
  await button("Test Connection").click();
  const success = page.getByText("Connection test succeeded.");
  await expect.element(success).toBeVisible();
  // It was another connection that succeeded.
  await page.getByLabelText("User Name").fill("eve");
  await expect.element(success).not.toBeInTheDocument();
  await button("Cancel").click();
});

it("opens a connection once for a double click", async () => {
  await tile("Sample Shop").dblClick();
  await expect.element(page.getByText("An empty document")).toBeVisible();
  // Beside that of the connections.
  expect(page.getByRole("tab").elements()).toHaveLength(2);
});

it("leaves what is typed while a connection opens to its page", async () => {
  await button("New Folder").click();
  await press("{Control>}a{/Control}new{Enter}");
  await expect.element(tile("new")).toBeVisible();
  const execute = requisitions.execute.bind(requisitions);
  const opened: unknown[] = [];
  const hub = vi.spyOn(requisitions, "execute").mockImplementation((name, parameter) => {
    if (name !== "openConnectionWorkspace") return execute(name, parameter);
    opened.push(parameter);
    return new Promise(() => {});
  });
  onTestFinished(() => hub.mockRestore());
  await tile("Sample Shop").click();
  await press("new{Enter}");
  expect(document.activeElement?.textContent).toContain("Sample Shop");
  await expect.element(tile("new")).toBeVisible();
  expect(opened).toHaveLength(1);
});

it("opens no page when the user doesn't give the password", async () => {
  const options = { host: "localhost", port: 3306, user: "nobody" };
  const record = { dbType: "Ostra", caption: "Locked", description: "", options };
  await ShellInterface.dbConnections.addDbConnection(1, record as never);
  await button("New Folder").click();
  await press("{Enter}");
  await tile("Locked").click();
  await button("Cancel").click();
  await expect.element(tile("Locked")).toBeVisible();
  await expect.element(sideBar("Locked")).not.toBeInTheDocument();
});
