import type { StorageItem } from "../storage/storage-items";

/** What is to be loaded into a table, and how. */
export interface LoadingTask {
  items: LoadingItem[];
  tableName: string;
  /** Otherwise the name follows the items. */
  isNamedByUser: boolean;
  description: string;
  /** All formats without one. */
  format?: string;
  language: string;
}

export interface LoadingItem extends Pick<StorageItem, "thing" | "kind" | "caption" | "namespace"> {
  uri: string;
}

export const emptyTask: LoadingTask = {
  items: [],
  tableName: "",
  isNamedByUser: false,
  description: "",
  language: "en",
};

export const documentFormats: ReadonlyArray<readonly [id: string, caption: string]> = [
  ["pdf", "PDF (Portable Document Format Files)"],
  ["txt", "TXT (Plain Text Files)"],
  ["html", "HTML (HyperText Markup Language Files)"],
  ["doc", "DOC (MS Work Documents)"],
  ["ppt", "PPT (MS PowerPoint Documents)"],
];

/** Takes an item into the task, or out of it. */
export function withToggled(task: LoadingTask, item: StorageItem): LoadingTask {
  const { bucketName, caption, kind, name, namespace, thing } = item;
  const rest = task.items.filter((each) => each.thing !== thing);
  const uri = `nimbra://${bucketName}/${name}`;
  const items =
    rest.length < task.items.length ? rest : [...rest, { thing, kind, caption, namespace, uri }];
  return withItems(task, items);
}

export function withItems(task: LoadingTask, items: LoadingItem[]): LoadingTask {
  if (task.isNamedByUser && task.tableName) return { ...task, items };
  items.sort((one, other) => one.uri.length - other.uri.length);
  return { ...task, items, tableName: tableNameFor(items), isNamedByUser: false };
}

/** Made of what the two shortest of the items have in common. Nothing, when they have not. */
function tableNameFor([first, second]: readonly LoadingItem[]): string {
  if (!first) return "";
  const common = second ? first.uri.slice(0, firstDifference(first.uri, second.uri)) : first.uri;
  return common.replace(/\/$/, "").split("/").at(-1)!.split(".")[0];
}

function firstDifference(one: string, other: string): number {
  let position = 0;
  while (position < one.length && one[position] === other[position]) position++;
  return position;
}

export function defaultDescription({ items }: LoadingTask): string {
  if (items.length === 0) return "Data from Object Storage";
  return `Data from Bucket ${items[0].uri.split("/")[2] ?? ""}`;
}
