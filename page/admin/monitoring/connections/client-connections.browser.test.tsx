import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { DialogHost } from "../../../app/dialogs/dialog-host";
import { ui } from "../../../base";
import { ClientConnections } from "./client-connections";
import { columnCaptions } from "./process-list";
import type { RememberedConnections } from "./remembered";

type Thread = Partial<Record<keyof typeof columnCaptions | "IS_OWN", unknown>>;

const client = (id: number, thread: number, more: Thread = {}): Thread => ({
  PROCESSLIST_ID: id,
  PROCESSLIST_USER: `user${id}`,
  PROCESSLIST_HOST: "10.0.0.7",
  PROCESSLIST_COMMAND: "Query",
  THREAD_ID: thread,
  TYPE: "FOREGROUND",
  IS_OWN: 0,
  ...more,
});

let threads: Thread[];
let sent: string[];
let locks: Promise<unknown>;
let unmount: (() => unknown) | undefined;

const whole = `DELETE FROM products WHERE name <> '${"x".repeat(300)}' AND id = 7`;
const openSql = vi.fn(async (_text: string, _caption: string) => {});

const column = (name: string) => ({ name, type: "STRING", length: 0 });

const backend = {
  hasSession: true,
  isPerformanceSchemaAvailable: async () => true,
  executeService: async (sql: string) => {
    sent.push(sql);
    if (sql.startsWith("KILL") || sql.startsWith("show")) return { rows: [] };
    if (sql.includes("PROCESSLIST_INFO as info"))
      return { columns: [column("info")], rows: [[whole]] };
    if (sql.includes("metadata_locks")) await locks;
    if (!sql.includes("PROCESSLIST_TIME_FORMATTED")) return { columns: [], rows: [] };
    const names = [...Object.keys(columnCaptions), "PROCESSLIST_TIME_FORMATTED", "IS_OWN"];
    return {
      columns: names.map(column),
      rows: threads.map((thread) => names.map((name) => thread[name as keyof Thread] ?? null)),
    };
  },
};

async function show(remembered?: RememberedConnections, width = 1100) {
  const onRemember = vi.fn<(view: RememberedConnections) => void>();
  const screen = await render(
    <div style={{ display: "flex", width, height: 600 }}>
      <ClientConnections
        backend={backend as never}
        toolbar={{ navigation: [], auxiliary: [] }}
        remembered={remembered}
        onRemember={onRemember}
        openSql={openSql}
      />
      <DialogHost />
    </div>,
  );
  unmount = screen.unmount;
  return onRemember;
}

const press = (name: string) => page.getByRole("button", { name, exact: true }).click();
const choose = (user: string) => page.getByRole("gridcell", { name: user }).click();
const idBox = () => page.getByRole("textbox", { name: "Connection ID" });
const isOffered = (name: string) =>
  page.getByRole("button", { name, exact: true }).element().getAttribute("aria-disabled") !==
  "true";

beforeEach(() => {
  // Ids of threads and connections overlap, as on every server.
  threads = [client(11, 12), client(12, 13), client(13, 14, { IS_OWN: 1 })];
  sent = [];
  locks = Promise.resolve();
});
afterEach(() => unmount?.());

it("kills the chosen connection after asking, and keeps the choice as the list changes", async () => {
  await show();
  await choose("user12");
  threads = [client(12, 13), client(40, 41)];
  await press("Refresh");
  await expect.element(page.getByRole("gridcell", { name: "user40" })).toBeVisible();
  await expect.element(idBox()).toHaveValue("12");

  await press("Kill Connection");
  await press("Cancel");
  expect(sent.some((sql) => sql.startsWith("KILL"))).toBe(false);
  await press("Kill Connection");
  threads = [client(40, 41)];
  await press("Kill");
  await expect.poll(() => sent).toContain("KILL CONNECTION 12");
  await expect.element(page.getByText("No connection selected")).toBeVisible();
});

it("offers no kill for the page's own connection, nor while another id stands in the box", async () => {
  await show();
  await choose("user13");
  expect(isOffered("Kill Query")).toBe(false);
  await choose("user11");
  await expect.poll(() => isOffered("Kill Query")).toBe(true);

  await idBox().fill("12");
  await expect.poll(() => isOffered("Kill Query")).toBe(false);
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByText("user12@10.0.0.7")).toBeVisible();
  expect(isOffered("Kill Query")).toBe(true);
  await press("Back");
  await expect.element(page.getByText("user11@10.0.0.7")).toBeVisible();
});

it("begins where the user has left it", async () => {
  const onRemember = await show();
  await choose("user12");
  await press("Show More Details");
  await page.getByRole("tab", { name: "History" }).click();
  await expect.poll(() => onRemember.mock.lastCall?.[0].selectedTab).toBe("statementHistoryTab");
  await unmount?.();

  await show(onRemember.mock.lastCall?.[0]);
  await expect.element(page.getByText("No statement history.")).toBeVisible();
  await expect.element(idBox()).toHaveValue("12");
});

it("takes a statement into the editor whole, or as a comment", async () => {
  threads = [whole, "UPDATE products SET price = price * 2 WHERE".padEnd(300)].map((text, index) =>
    client(index + 1, index + 50, { PROCESSLIST_INFO: text.slice(0, 255) }),
  );
  await show();
  await choose("user1");
  await press("Open in SQL Editor");
  await expect.poll(() => openSql.mock.lastCall).toEqual([whole, "Connection Info"]);
  await choose("user2");
  await press("Open in SQL Editor");
  await expect.poll(() => openSql.mock.lastCall?.[0]).toMatch(/^-- .*\n-- UPDATE products/);
});

it("shows locks once they are read, unless the user has gone on, and tells once why it cannot", async () => {
  const showErrorMessage = vi.spyOn(ui, "showErrorMessage").mockResolvedValue(undefined);
  const reading = Promise.withResolvers<void>();
  locks = reading.promise;
  await show();
  await choose("user12");
  await press("Show More Details");
  const tab = (name: string) => page.getByRole("tab", { name });
  await tab("Locks").click();
  await expect.element(tab("Details")).toHaveAttribute("aria-selected", "true");
  await tab("History").click();
  reading.resolve();
  await expect.element(page.getByText("No statement history.")).toBeVisible();

  await choose("user11");
  locks = Promise.reject(new Error("no rights"));
  locks.catch(() => {});
  await tab("Locks").click();
  await expect.element(page.getByText("no rights")).toBeVisible();
  await press("Refresh");
  await expect.element(tab("Locks")).toHaveAttribute("aria-selected", "true");
  expect(showErrorMessage.mock.calls).toEqual([
    ["Error looking up metadata lock information error: no rights"],
  ]);
});

it("shows in a narrow window, too, what connections do", async () => {
  threads = [client(11, 12, { PROCESSLIST_INFO: "SELECT 1" })];
  await show(undefined, 840);
  const placeOf = (element: Element) => element.getBoundingClientRect();
  const info = page.getByRole("gridcell", { name: "SELECT 1" });
  await expect.element(info).toBeVisible();
  const list = info.element().closest(".treeGrid")!;
  // The page is told of its width only after the list may have come.
  const isBelow = () => placeOf(idBox().element()).top > placeOf(list).top;
  await expect.poll(isBelow).toBe(true);
  await expect.poll(() => placeOf(info.element()).right < placeOf(list).right).toBe(true);
});
