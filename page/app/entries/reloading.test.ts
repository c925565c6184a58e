import { expect, it } from "vitest";
import { createTreeEntryState, type TreeNode } from "./entity-types";
import { reloadLoaded } from "./reloading";

it("loads again what was opened or searched, and nothing else", async () => {
  const reloaded: string[] = [];
  const node = (id: string, state: object, children: TreeNode[] = []): TreeNode => ({
    id,
    caption: id,
    state: { ...createTreeEntryState(), ...state },
    getChildren: () => children,
    refresh: async () => reloaded.push(id) > 0,
  });
  const schema = node("schema", { expandedOnce: true }, [
    node("tables", { expandedOnce: true }, [node("orders", {}, [node("columns", {})])]),
    node("views", { initialized: true }),
    node("events", {}),
  ]);
  await reloadLoaded(schema);
  expect(reloaded).toEqual(["schema", "tables", "views"]);
});
