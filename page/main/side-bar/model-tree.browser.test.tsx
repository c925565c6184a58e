import { beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { IconGlyph } from "../../controls";
import type { DataModel } from "../documents";
import { ModelTree } from "./model-tree";
import type { TreeNode } from "./tree-rows";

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
