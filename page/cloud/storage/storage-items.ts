import type {
  VeskBucket,
  VeskBucketObjects,
  VeskCompartment,
} from "../../messaging/shell/cloud-records";

export type StorageKind = "compartment" | "bucket" | "folder" | "object" | "loading" | "error";

/** A row of the object storage. */
export interface StorageItem {
  /** The way to it: the current compartment stands below the root as well, with all that it holds. */
  id: string;
  /** What it is, wherever it stands. */
  thing: string;
  kind: StorageKind;
  caption: string;
  /** In its bucket: folders end with "/", buckets have none. */
  name: string;
  compartmentId: string;
  namespace: string;
  bucketName: string;
  parent?: StorageItem;
  /** Of whatever can be opened. */
  children?: StorageItem[];
  isCurrent?: boolean;
  size?: number;
  timeModified?: string;
}

type Details = Partial<StorageItem> & Pick<StorageItem, "kind" | "caption">;

function itemBelow(parent: StorageItem | undefined, details: Details): StorageItem {
  const { bucketName = "", compartmentId = "", namespace = "" } = parent ?? {};
  const item = { name: "", bucketName, compartmentId, namespace, parent, ...details };
  const thing = [item.compartmentId, item.namespace, item.bucketName, item.name].join("\n");
  return { ...item, thing, id: `${parent?.id ?? ""}\n${item.kind}\n${thing}` };
}

/** Stands for what will be known once its parent was opened. */
function loadingItem(parent?: StorageItem): StorageItem {
  return itemBelow(parent, { kind: "loading", caption: "Loading ..." });
}

/** Stands for the members of a parent that could not be read. */
export function errorItem(parent: StorageItem, missing: string, caption: string): StorageItem {
  return itemBelow(parent, { kind: "error", caption, name: missing });
}

function withLoading(item: StorageItem): StorageItem {
  item.children = [loadingItem(item)];
  return item;
}

export function compartmentItem(
  { id, name }: Pick<VeskCompartment, "id" | "name">,
  parent?: StorageItem,
  isCurrent = false,
): StorageItem {
  const details = { kind: "compartment", caption: name, compartmentId: id, isCurrent } as const;
  return withLoading(itemBelow(parent, details));
}

export function bucketItem(
  { compartmentId, name, namespace }: VeskBucket,
  parent: StorageItem,
): StorageItem {
  const place = { compartmentId: compartmentId || parent.compartmentId, namespace };
  return withLoading(
    itemBelow(parent, { kind: "bucket", caption: name, bucketName: name, ...place }),
  );
}

/** What a bucket or folder holds. An object that ends with "/" only keeps its folder in being. */
export function bucketLevel(
  parent: StorageItem,
  { objects, prefixes }: VeskBucketObjects,
): StorageItem[] {
  return [
    ...prefixes.map((name) =>
      withLoading(
        itemBelow(parent, { kind: "folder", caption: name.split("/").at(-2) || "/", name }),
      ),
    ),
    ...objects
      .filter(({ name }) => !name.endsWith("/"))
      .map(({ name, size, timeModified }) =>
        itemBelow(parent, {
          kind: "object",
          caption: name.slice(name.lastIndexOf("/") + 1),
          name,
          size,
          timeModified,
        }),
      ),
  ];
}

/** Whether it is this thing, or somewhere in it. */
export function isWithin(item: Pick<StorageItem, "thing">, whole: StorageItem): boolean {
  return (
    item.thing === whole.thing || (whole.kind === "folder" && item.thing.startsWith(whole.thing))
  );
}
