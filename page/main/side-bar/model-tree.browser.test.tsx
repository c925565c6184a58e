import { beforeEach, expect, test, vi } from "vitest";
import { cdp, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import type { DataModel } from "../../app/entries/data-model";
import type { TreeNode } from "../../app/entries/entity-types";
import { setUi, ui } from "../../base";
import { IconGlyph } from "../../controls";
import { ModelTree } from "./model-tree";

const log = vi.fn();
const model = { subscribe: () => () => {} } as unknown as DataModel<TreeNode>;
const entries = ["orders", "customers"].map((name) => ({
  id: name,
  caption: name,
  state: { isLeaf: true },
})) as TreeNode[];

beforeEach(() => log.mockClear());

test.each([
  ["opens it once", { onOpen: ({ id }: TreeNode) => log("open", id) }, "open"],
  ["uses it where there is nothing to open", {}, "use"],
])("Enter on an entry %s", async (_name, handlers, expected) => {
  const { getByText } = await render(
    <div style={{ width: 200, height: 200 }}>
      <ModelTree
        model={model}
        roots={() => entries}
        lookOf={() => ({ icon: IconGlyph.Table })}
        onUse={({ id }) => log("use", id)}
        {...handlers}
      />
    </div>,
  );
  await expect.element(getByText("customers")).toBeVisible();
  await userEvent.keyboard("{Tab}{ArrowDown}{ArrowDown}{Enter}");

  expect(log.mock.calls).toEqual([[expected, "customers"]]);
});

test("A click counts although the model changes while the button is down", async () => {
  let changed = () => {};
  const changing = {
    subscribe(listener: () => void) {
      changed = listener;
      return () => {};
    },
  } as unknown as DataModel<TreeNode>;
  let icon = IconGlyph.Table;
  const { getByText } = await render(
    <div style={{ width: 200, height: 200 }}>
      <ModelTree
        model={changing}
        roots={() => entries}
        lookOf={() => ({ icon })}
        onUse={({ id }) => log("use", id)}
      />
    </div>,
  );
  await expect.element(getByText("customers")).toBeVisible();
  const name = getByText("customers").element();
  const frame = window.frameElement?.getBoundingClientRect();
  const { x, y } = name.getBoundingClientRect();
  const mouse = (type: string) =>
    cdp().send("Input.dispatchMouseEvent", {
      type: type as "mousePressed",
      x: x + 5 + (frame?.x ?? 0),
      y: y + 5 + (frame?.y ?? 0),
      button: "left",
      clickCount: 1,
    });
  await mouse("mousePressed");
  icon = IconGlyph.Bug;
  changed();
  await new Promise((resolve) => setTimeout(resolve, 100));
  await mouse("mouseReleased");

  await expect.poll(() => log.mock.calls).toEqual([["use", "customers"]]);
  await expect.poll(() => name.isConnected).toBe(false);
});

test("A branch that loads leaves the rows of all others as they are, and closes when told to", async () => {
  let changed = () => {};
  const subscribe = (listener: () => void) => {
    changed = listener;
    return () => {};
  };
  const branch = (name: string) => ({
    id: name,
    caption: name,
    state: { isLeaf: false, expanded: false, expandedOnce: false },
    children: [] as TreeNode[],
    getChildren() {
      return this.children;
    },
    async refresh() {
      this.children = entries;
      return true;
    },
  });
  const branches = [branch("first"), branch("second")];
  const { getByText } = await render(
    <div style={{ width: 200, height: 300 }}>
      <ModelTree
        model={{ subscribe } as unknown as DataModel<TreeNode>}
        roots={() => branches as unknown as TreeNode[]}
        lookOf={() => ({ icon: IconGlyph.Table })}
      />
    </div>,
  );
  await userEvent.click(getByText("second"));
  await expect.element(getByText("orders")).toBeVisible();
  const inner = getByText("orders").element();
  await userEvent.click(getByText("first"));

  await expect.poll(() => getByText("orders").elements().length).toBe(2);
  expect(inner.isConnected).toBe(true);

  for (const { state } of branches) state.expanded = false;
  changed();
  await expect.poll(() => getByText("orders").elements().length).toBe(0);
});

test("Keys go on beside an entry that has gone", async () => {
  let changed = () => {};
  const subscribe = (listener: () => void) => {
    changed = listener;
    return () => {};
  };
  const leaf = (id: string) => ({ id, caption: id, state: { isLeaf: true } });
  let tables = ["cities", "orders", "prices"].map(leaf);
  const branch = {
    id: "Tables",
    caption: "Tables",
    state: { isLeaf: false, expanded: true, expandedOnce: true },
    getChildren: () => tables,
  };
  const { getByText } = await render(
    <div style={{ width: 200, height: 300 }}>
      <ModelTree
        model={{ subscribe } as unknown as DataModel<TreeNode>}
        roots={() => [leaf("first"), branch] as TreeNode[]}
        lookOf={() => ({ icon: IconGlyph.Table })}
      />
    </div>,
  );
  const selected = () =>
    [...document.querySelectorAll(".tabulator-selected")].map((row) => row.textContent);
  await userEvent.click(getByText("orders"));
  await expect.poll(selected).toEqual(["orders"]);

  for (const next of ["prices", "cities", "Tables"]) {
    tables = tables.filter(({ id }) => id !== selected()[0]);
    changed();
    await expect.poll(selected).toEqual([next]);
  }
  await userEvent.keyboard("{ArrowUp}");
  await expect.poll(selected).toEqual(["first"]);
});

test("A branch that cannot be opened says so, and opens at the next attempt", async () => {
  const showErrorMessage = vi.fn(async () => undefined);
  setUi({ ...ui, showErrorMessage });
  const refresh = vi.fn(async () => true).mockRejectedValueOnce(new Error("The file has gone."));
  const branch = { id: "1", caption: "Shop", state: {}, getChildren: () => [], refresh };
  const { getByText } = await render(
    <div style={{ width: 300, height: 200 }}>
      <ModelTree
        model={model}
        roots={() => [branch as unknown as TreeNode]}
        lookOf={() => ({ icon: IconGlyph.Table })}
      />
    </div>,
  );
  await getByText("Shop").click();
  await expect.element(getByText("not loaded")).toBeVisible();
  expect(showErrorMessage).toHaveBeenCalledWith("The file has gone.");
  await getByText("Shop").click();
  await expect.element(getByText("not loaded")).not.toBeInTheDocument();
});
