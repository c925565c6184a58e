import type { TreeNode } from "./entity-types";

const childrenOfNode = <Entry extends TreeNode>(entry: Entry) =>
  (entry.getChildren?.() ?? []) as Entry[];

/** Loads an entry again with everything below it that has been loaded, be it for a search. */
export async function reloadLoaded<Entry extends TreeNode>(
  entry: Entry,
  childrenOf: (entry: Entry) => readonly Entry[] = childrenOfNode,
): Promise<void> {
  await entry.refresh?.();
  const loaded = childrenOf(entry).filter(
    ({ state }) => !state.isLeaf && (state.expandedOnce || state.initialized),
  );
  await Promise.all(loaded.map((each) => reloadLoaded(each, childrenOf)));
}
