/*
 * Provides a small shop schema in memory, along with helpers to start a mapping tree on it and to
 * look at the result. Tables and links are written as short strings, which the backend expands
 * into column entries when it is asked. A started tree reads through that backend, and its rows
 * can then be found by path or drawn as one line of text. Requests and failures are collected in
 * arrays, so a test can check them afterwards.
 */
import type {
  JdvColumnEntry,
  JdvDbColumn,
  JdvObjectReference,
  JdvViewInfo,
} from "../../../messaging/shell/duality-views";
import { type MappingBackend, MappingTree } from "../mapping-tree";
import { isNestedObject, type JdvEditorValue, type JdvTreeItem, JdvTreeItemType } from "../records";

/** Columns with their marks: "!" for the primary key, "=" for a generated one, ":type" if not int. */
const tables: Record<string, string> = {
  customers: "!id city:varchar email:varchar",
  orders: "!id customer_id friend_id note:varchar",
  order_items: "!order_id !line amount=",
  products: "!id name:varchar details:json total=",
  log: "text:varchar",
};

/**
 * The last part reads "base column, referenced table, referenced column", seen from the owning
 * table. A relation can stand here from both sides: orders.customer_id is 1:n for customers and
 * n:1 for orders.
 */
const links: [table: string, name: string, kind: "1:1" | "1:n" | "n:1", columns: string][] = [
  ["customers", "orders", "1:n", "id orders customer_id"],
  ["customers", "orders_friend_id", "1:n", "id orders friend_id"],
  ["orders", "customers", "n:1", "customer_id customers id"],
  ["orders", "customers_friend_id", "n:1", "friend_id customers id"],
  ["orders", "order_items", "1:n", "id order_items order_id"],
];

/**
 * For example, "id orders customer_id" joins id of the owner to orders.customer_id.
 */
export const link = (kind: JdvObjectReference["kind"], columns: string): JdvObjectReference => {
  const [baseColumn, referencedTable, referencedColumn] = columns.split(" ");
  return { kind, baseColumn, referencedColumn, referencedSchema: "shop", referencedTable };
};

function readColumn(text: string): JdvDbColumn {
  // "!id" gives a primary key of type int, "details:json" a json column, "total=" a generated int.
  // The type falls back to int because its group stays undefined when there is no colon.
  const [, mark, dbName, datatype = "int", generated] =
    /^(!?)(\w+)(?::(\w+))?(=?)$/.exec(text) ?? [];
  return {
    dbName,
    datatype,
    isPrimary: mark === "!",
    notNull: true,
    isGenerated: generated !== "",
  };
}

const columnsOf = (table: string) => tables[table].split(" ").map(readColumn);

/** The backend of a small shop, with a count of what it was asked. */
export function shopBackend() {
  // Holds entries such as "columns orders" or "View shop" in the order of the calls, which shows
  // whether something was asked for twice.
  const asked: string[] = [];
  const note = (...words: string[]) => asked.push(words.join(" "));
  const backend: MappingBackend = {
    getJdvTableColumnsWithReferences: async (_schema, table) => {
      note("columns", table);
      const columns = columnsOf(table);
      const entries: JdvColumnEntry[] = [
        ...columns.map((dbColumn, index) => ({
          name: dbColumn.dbName,
          position: index + 1,
          dbColumn,
        })),
        ...links
          .filter(([owner]) => owner === table)
          .map(([, name, kind, target], index) => ({
            name,
            position: columns.length + index + 1,
            referenceMapping: link(kind, target),
          })),
      ];
      // Handed out backwards, so the order is right only if the caller sorts by position, as
      // TableFacts does.
      return entries.reverse();
    },
    getSchemaObjectNames: async (schema, type) => {
      note(type, schema);
      return ["overview"];
    },
    getTableObjectNames: async (_schema, table) => {
      note("key", table);
      // order_items yields two names and log none, which TableFacts turns into the refusals for a
      // composite and a missing key.
      return columnsOf(table)
        .filter(({ isPrimary }) => isPrimary)
        .map(({ dbName }) => dbName);
    },
    getJdvObjectFieldsWithReferences: async () => {
      note("fields");
      return [];
    },
  };
  return { asked, backend };
}

/**
 * Without objects in `more` the value is a new design.
 */
export function editorValue(root: string, more: Partial<JdvViewInfo> = {}): JdvEditorValue {
  const jdvViewInfo = {
    id: "",
    name: `${root}_dv`,
    schema: "shop",
    rootTableName: root,
    rootTableSchema: "shop",
    ...more,
  };
  return {
    jdvSchema: "shop",
    defaultJdvName: jdvViewInfo.name,
    createView: !more.objects,
    jdvViewInfo,
    jdvObjects: [],
    currentTreeItems: [],
  };
}

export async function startTree(value: JdvEditorValue, backend = shopBackend().backend) {
  const failures: unknown[] = [];
  // "overview" is listed as a table here and reported as a view by the backend; the check for
  // views comes first, so it is refused as a view.
  const schemas = { shop: [...Object.keys(tables), "overview"], empty: [] };
  const tree = new MappingTree(value, backend, schemas, {
    changed() {},
    // Collected rather than thrown, so a test can go on after a failed load and inspect the tree.
    failed: (error) => failures.push(error),
  });
  await tree.start();
  // Looks the path up at each call, so rows that were loaded later are found too.
  return { tree, failures, row: (path: string) => findRow(value, path) };
}

/** The field that keys with slashes between them lead to. */
export function findRow({ currentTreeItems }: JdvEditorValue, path: string): JdvTreeItem {
  let rows = currentTreeItems;
  let found: JdvTreeItem | undefined;
  for (const key of path.split("/")) {
    // Opening rows carry the name of their table as key, so without the check of the type they
    // could be taken for a field.
    found = rows.find(
      ({ field, type }) => type === JdvTreeItemType.Field && field.jsonKeyname === key,
    );
    if (!found) throw new Error(`There is no field ${path}.`);
    rows = found.children ?? [];
  }
  return found!;
}

/** The fields as text: "+" before a chosen one, what is open in parentheses. */
export function drawTree(rows: readonly JdvTreeItem[]): string {
  return rows
    .filter(({ type }) => type === JdvTreeItemType.Field)
    .map((row) => {
      // A closed table shows its key only, even if its fields are loaded. An open one looks like
      // "+orders(+id note)". Ids are left out, so trees built separately can be compared.
      const below = isNestedObject(row) && row.expanded ? `(${drawTree(row.children ?? [])})` : "";
      return (row.field.selected ? "+" : "") + row.field.jsonKeyname + below;
    })
    .join(" ");
}
