import { expect, it } from "vitest";
import type { StorageItem } from "./storage-items";
import { type StorageCloud, StorageTree } from "./storage-tree";

const profile = { profile: "DEFAULT", tenancy: "root" };

/** The root holds "dev", which holds the bucket "docs"; "docs" holds a folder with one object. */
function cloudOf(current: string | undefined, more: Partial<StorageCloud> = {}): StorageCloud {
  const compartments: Record<string, { id: string; name: string }[]> = {
    root: [{ id: "dev", name: "Development" }],
  };
  return {
    getCurrentCompartmentId: async () => current as string,
    getCompartmentById: async (_profile, id) => ({ id, name: `The ${id}` }),
    getVeskCompartments: async (_profile, id = "") => compartments[id] ?? [],
    getVeskBuckets: async (_profile, compartmentId) =>
      compartmentId === "dev" ? [{ name: "docs", namespace: "n", compartmentId }] : [],
    getVeskBucketObjects: async (_profile, _compartment, _bucket, _name, prefix = "") =>
      prefix
        ? { prefixes: [], objects: [{ name: `${prefix}a.txt`, size: 1, timeModified: "" }] }
        : { prefixes: ["notes/"], objects: [{ name: "notes/", size: 0, timeModified: "" }] },
    ...more,
  };
}

const drawn = (items: readonly StorageItem[], indent = ""): string[] =>
  items.flatMap((item) => [
    `${indent}${item.caption}`,
    ...drawn(item.children ?? [], `${indent}  `),
  ]);

const at = (tree: StorageTree, ...way: string[]): StorageItem => {
  let items = tree.roots;
  let found: StorageItem | undefined;
  for (const caption of way) {
    found = items.find((item) => item.caption === caption);
    items = found?.children ?? [];
  }
  return found!;
};

it("shows the current compartment, and below it the whole tenancy, which holds it again", async () => {
  const tree = new StorageTree(cloudOf("dev"));
  await tree.show(profile);
  expect(drawn(tree.roots)).toEqual([
    "The dev",
    "  docs",
    "    Loading ...",
    "Root Compartment",
    "  Loading ...",
  ]);
  await tree.open(at(tree, "Root Compartment"));
  await tree.open(at(tree, "Root Compartment", "Development"));
  const [one, other] = [
    at(tree, "The dev", "docs"),
    at(tree, "Root Compartment", "Development", "docs"),
  ];
  expect(one.thing).toBe(other.thing);
  expect(one.id).not.toBe(other.id);

  // Both change with the one thing that they are.
  await tree.open(one);
  await tree.open(other);
  await tree.open(at(tree, "The dev", "docs", "notes"));
  await tree.reload(one.thing);
  expect(drawn([at(tree, "The dev"), at(tree, "Root Compartment", "Development")])).toEqual([
    "The dev",
    "  docs",
    "    notes",
    "      a.txt",
    "Development",
    "  docs",
    "    notes",
    "      Loading ...",
  ]);
});

it.each([
  ["without a current compartment", undefined, ["Development", "  Loading ..."]],
  ["when the root is the current one", "root", ["The root", "  Development", "    Loading ..."]],
])("shows the tenancy once %s", async (_when, current, rows) => {
  const tree = new StorageTree(cloudOf(current));
  await tree.show(profile);
  expect(drawn(tree.roots)).toEqual(rows);
});

it("tells what could not be read, and tries again with the next opening", async () => {
  let refusal = "the service is busy";
  const getVeskBuckets = async () => {
    throw new Error(refusal);
  };
  const tree = new StorageTree(cloudOf("root", { getVeskBuckets }));
  await tree.show(profile);
  const root = tree.roots[0];
  expect(drawn(root.children!)).toContain("the service is busy");
  refusal = "{'status': 404, 'code': 'NotAuthorizedOrNotFound'}";
  tree.close(root);
  await tree.open(root);
  expect(drawn(root.children!)).toEqual(["Development", "  Loading ..."]);
});

it("drops what comes late for a former profile", async () => {
  let sendLate = (_records: { id: string; name: string }[]) => {};
  const late = new Promise<{ id: string; name: string }[]>((resolve) => {
    sendLate = resolve;
  });
  const tree = new StorageTree(
    cloudOf("root", {
      getVeskCompartments: async (name) =>
        name === "DEFAULT" ? late : [{ id: "x", name: "Course" }],
    }),
  );
  const first = tree.show(profile);
  await Promise.resolve();
  await tree.show({ profile: "TRAINING", tenancy: "root" });
  sendLate([{ id: "dev", name: "Development" }]);
  await first;
  expect(drawn(tree.roots)).toEqual(["The root", "  Course", "    Loading ..."]);
});
