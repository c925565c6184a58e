/*
 * Runs the mapping tree, its row actions and the checks against the shop backend from testing.
 * startTree fills a tree from an editor value, and row finds a row by its path of JSON keys, such
 * as orders/customers. drawTree writes rows as text, where a plus marks what is chosen and
 * parentheses hold the rows of a chosen table. The tests act on rows, wait for the loads that this
 * begins, and compare the text, the messages and the links.
 */
import { expect, it } from "vitest";
import type { JdvObject, JdvObjectField } from "../../messaging/shell/duality-views";
import { validateJdvObjectFields } from "./checks";
import { isNestedObject, type JdvTreeItem, JdvValidationKind } from "./records";
import {
  addTable,
  canRename,
  chooseLinkColumn,
  deleteTable,
  expand,
  getAvailableCrudOp,
  rename,
  selectAll,
  toggleOperation,
  toggleSelected,
  updateJdvObjectRootTable,
} from "./row-actions";
import { drawTree, editorValue, link, shopBackend, startTree } from "./testing/shop";

/**
 * Joins the messages of a row with commas; a row without records gives an empty string.
 */
const messageOf = ({ validators }: JdvTreeItem) =>
  [...validators.values()].map(({ message }) => message).join();

it("chooses the primary key and nothing else of a new root table", async () => {
  const value = editorValue("products");
  const { row, tree } = await startTree(value);
  expect(drawTree(value.currentTreeItems)).toBe("+_id name details total");
  // Selecting all reaches name but passes over details and total, whose types are not supported.
  // Deselecting all leaves the primary key chosen.
  selectAll(tree, value.currentTreeItems[0], true);
  expect(drawTree(value.currentTreeItems)).toBe("+_id +name details total");
  selectAll(tree, value.currentTreeItems[0], false);
  expect(drawTree(value.currentTreeItems)).toBe("+_id name details total");
  expect(["_id", "details", "total"].map((key) => messageOf(row(key)))).toEqual([
    "Primary key should always be selected.",
    "Column datatype 'json' is not supported.",
    "Generated columns are not supported.",
  ]);
  // The two are refused for different reasons: _id is the fixed key of the root's primary key, and
  // name is not chosen at this point.
  expect([canRename(row("_id")), canRename(row("name"))]).toEqual([false, false]);
  // Records on columns that are left out do not stand in the way of the design.
  expect(validateJdvObjectFields(value)).toEqual([]);
});

it.each([
  ["order_items", "Table shop.order_items is not valid: Table has composite primary key."],
  ["log", "Table shop.log is not valid: Table has no primary key."],
  [
    "overview",
    "Table shop.overview is not valid: Using views are not permitted in JSON Duality views.",
  ],
  ["gone", "Table shop.gone is not valid: Table does not exist."],
])("does not build upon %s", async (root, message) => {
  const value = editorValue(root);
  await startTree(value);
  // For a refused root no columns are read, so the opening and the closing row are what remains.
  expect(value.currentTreeItems).toHaveLength(2);
  expect(validateJdvObjectFields(value)).toEqual([message]);
});

it("opens a table at its first click, and chooses columns alike wherever their table stands", async () => {
  const value = editorValue("customers");
  const { asked, backend } = shopBackend();
  const { row, tree } = await startTree(value, backend);
  // City is chosen before the second customers table exists, so that table has to take over the
  // choice when it is filled.
  toggleSelected(tree, row("city"));
  toggleSelected(tree, row("orders"));
  // Checked before the load is awaited: a design with a table still on its way must not be
  // accepted.
  expect(validateJdvObjectFields(value)).toEqual(["The fields are still being loaded."]);
  await tree.load(row("orders"));
  expand(tree, row("orders/customers"));
  await tree.load(row("orders/customers"));
  // Orders refers to customers by customer_id and friend_id, so it is offered twice, under two
  // keys. The primary key is _id in the root and plain id in a nested table.
  expect(drawTree(value.currentTreeItems)).toBe(
    "+_id +city email +orders(+id customer_id friend_id note " +
      "+customers(+id +city email orders orders_friend_id) customers_friend_id order_items) " +
      "orders_friend_id",
  );
  // One change is made in the nested table and one in the root, to show that the choice travels
  // both ways.
  toggleSelected(tree, row("orders/customers/city"));
  toggleSelected(tree, row("email"));
  expect(drawTree(value.currentTreeItems)).toContain("+_id city +email +orders(");
  expect(drawTree(value.currentTreeItems)).toContain("+customers(+id city +email ");
  // DELETE is missing for the customer below an order.
  expect(getAvailableCrudOp(row("orders/customers"))).toEqual(["INSERT", "UPDATE"]);

  // Leaving orders out also discards the rows below it, while the columns of the root keep their
  // state.
  toggleSelected(tree, row("orders"));
  toggleSelected(tree, row("email"));
  expect(drawTree(value.currentTreeItems)).toBe("+_id city email orders orders_friend_id");
  // Views once a schema, keys and columns once a table.
  expect(asked).toEqual([
    "View shop",
    "key customers",
    "columns customers",
    "key orders",
    "columns orders",
  ]);
});

it("drops what comes for a table that was left out meanwhile", async () => {
  const value = editorValue("customers");
  const { row, tree } = await startTree(value);
  expand(tree, row("orders"));
  // Taken before the toggle, because unloading clears the row's load and the promise could not be
  // reached afterwards.
  const { done } = row("orders").load!;
  toggleSelected(tree, row("orders"));
  await done;
  expect(drawTree(value.currentTreeItems)).toBe("+_id city email orders orders_friend_id");
  // The one child is the placeholder, which shows that the late rows were not put in.
  expect(row("orders").children).toHaveLength(1);

  expand(tree, row("orders"));
  await tree.load(row("orders"));
  expand(tree, row("orders/customers"));
  // Here the table left out is one level above the one still loading. The unload has to clear
  // loads further down too, or the late answer would register a row that is no longer in the tree.
  const below = row("orders/customers").load!.done;
  toggleSelected(tree, row("orders"));
  await below;
  // Of the customers tables, the opening row of the root is the one still registered.
  expect(tree.jdvTblInstancesCache.get("shop.customers")).toEqual([value.currentTreeItems[0]]);
});

it("keeps a refused table out, with the reason", async () => {
  const value = editorValue("orders");
  const { row, tree } = await startTree(value);
  expand(tree, row("order_items"));
  await row("order_items").load!.done;
  expect(messageOf(row("order_items"))).toBe("Table has composite primary key.");
  // The refused table is unselected again, so the design around it stays valid.
  expect([row("order_items").field.selected, validateJdvObjectFields(value)]).toEqual([false, []]);
});

it("ends at the tenth table below another", async () => {
  const value = editorValue("customers");
  const { row, tree } = await startTree(value);
  let path = "orders";
  // Orders and customers refer to each other, so the path can grow without end: odd levels append
  // customers, even ones orders. Levels 1 to 10 open, and the row at level 11 is refused.
  for (let level = 1; level <= 11; level++) {
    expand(tree, row(path));
    await row(path).load!.done;
    if (level <= 10) {
      expect(row(path).field.selected).toBe(true);
      path += level % 2 ? "/customers" : "/orders";
    }
  }
  expect(messageOf(row(path))).toBe("Cannot expand the tree beyond 10 descendants.");
  expect([row(path).field.selected, validateJdvObjectFields(value)]).toEqual([false, []]);
});

it("tells keys that cannot be, and frees both of two equal ones", async () => {
  const value = editorValue("customers");
  const { row, tree } = await startTree(value);
  selectAll(tree, value.currentTreeItems[0], true);
  const city = row("city");
  const start = "Json keyname for shop.customers.";
  // The messages name the column, city, and not the key that was tried. A key of one space counts
  // as empty, whereas spaces around "town" do no harm.
  for (const [key, message] of [
    ["_id", `${start}city is not valid: Cannot use _id as json key.`],
    ["_metadata", `${start}city is not valid: Cannot use _metadata as json key.`],
    [" ", `${start}city is not valid: Key name cannot be empty.`],
    [" town ", undefined],
  ]) {
    rename(tree, city, key!);
    expect(validateJdvObjectFields(value)).toEqual(message ? [message] : []);
  }
  const duplicate = "is not valid: Cannot use duplicate json keys in the same table.";
  // Both holders of the key are reported, in the order of their rows.
  rename(tree, city, "email");
  expect(validateJdvObjectFields(value)).toEqual([
    `${start}city ${duplicate}`,
    `${start}email ${duplicate}`,
  ]);
  // What is left out cannot be in the way.
  toggleSelected(tree, row("email"));
  expect(validateJdvObjectFields(value)).toEqual([]);
  // Choosing email again brings the clash back for both, and renaming city then frees email too,
  // though email itself was not touched.
  selectAll(tree, value.currentTreeItems[0], true);
  expect(validateJdvObjectFields(value)).toHaveLength(2);
  rename(tree, city, "city");
  expect(validateJdvObjectFields(value)).toEqual([]);
});

it("links a table by hand, where one of the columns must be a primary key", async () => {
  const value = editorValue("customers");
  const { row, tree } = await startTree(value);
  const root = value.currentTreeItems[0];
  // No foreign key joins customers and products, so the link starts without columns and is refused
  // until both are chosen.
  await addTable(tree, root, { schema: "shop", table: "products" });
  const added = row("products");
  await added.load!.done;
  const start = "Link between shop.customers and shop.products is not valid: ";
  expect(validateJdvObjectFields(value)).toEqual([
    `${start}Parent and child columns must be selected.`,
  ]);
  // The link is set on the first child, the opening row of the new table. City and name are both
  // chosen now, but neither is a primary key.
  chooseLinkColumn(tree, added.children![0], "baseColumn", "city");
  chooseLinkColumn(tree, added.children![0], "referencedColumn", "name");
  expect(validateJdvObjectFields(value)).toEqual([
    `${start}The primary key for at least one of the two tables must be selected.`,
  ]);
  // The parent side is now a primary key and the child side is not, which makes the link 1:n. With
  // id on both sides it becomes 1:1 below.
  chooseLinkColumn(tree, added.children![0], "baseColumn", "id");
  expect([added.field.objectReference, validateJdvObjectFields(value)]).toEqual([
    link("1:n", "id products name"),
    [],
  ]);
  chooseLinkColumn(tree, added.children![0], "referencedColumn", "id");
  expect(added.field.objectReference?.kind).toBe("1:1");

  // The one that the foreign key offers has the same key, and is not chosen.
  await addTable(tree, root, { schema: "shop", table: "orders" });
  // Searched from the end, since the added table comes last and its key is also that of the row
  // offered by the foreign key.
  await value.currentTreeItems.findLast(isNestedObject)?.load?.done;
  expect(validateJdvObjectFields(value)).toEqual([]);
  const twin = value.currentTreeItems.findLast((one) => isNestedObject(one))!;
  expect(twin.field.objectReference).toEqual(link("1:n", "id orders customer_id"));
  // Deleting the added twin leaves the offered orders row in place, still unchosen.
  deleteTable(tree, twin);
  expect([drawTree(value.currentTreeItems), validateJdvObjectFields(value)]).toEqual([
    "+_id city email orders orders_friend_id +products(+id name details total)",
    [],
  ]);
});

const storedColumn = (dbName: string, jsonKeyname = dbName): JdvObjectField => ({
  fieldId: `stored ${jsonKeyname}`,
  jsonKeyname,
  dbName,
  position: 1,
  lev: 1,
  selected: true,
});

/**
 * The columns are written as parent column, table, child column: "id orders friend_id" yields the
 * name shop.orders. The id refers to the entry of storedObjects that holds the fields of this
 * table.
 */
const storedTable = (key: string, id: string, columns: string): JdvObjectField => ({
  ...storedColumn(`shop.${columns.split(" ")[1]}`, key),
  objectReferenceId: id,
  // Told otherwise than by the keys now.
  objectReference: link("1:1", columns),
  options: { dataMappingViewInsert: true },
});

const storedObjects: JdvObject[] = [
  {
    id: "1",
    table: "customers",
    schema: "shop",
    isRoot: true,
    options: { dataMappingViewDelete: true },
    storedFields: [
      storedColumn("id", "_id"),
      storedColumn("city", "town"),
      storedTable("friends", "2", "id orders friend_id"),
      storedTable("goods", "3", "id products id"),
    ],
  },
  { id: "2", table: "orders", schema: "shop", isRoot: false, storedFields: [storedColumn("note")] },
  {
    id: "3",
    table: "products",
    schema: "shop",
    isRoot: false,
    storedFields: [storedColumn("name")],
  },
];

it("shows a stored view to its full depth, and each link where it belongs", async () => {
  // Cloned, because toggling an operation writes into the stored objects, and the next test starts
  // from the same constant.
  const value = editorValue("customers", { id: "v", objects: structuredClone(storedObjects) });
  const { row, tree } = await startTree(value);
  // The stored link by friend_id takes the place of orders_friend_id under its own key, while the
  // link by customer_id stays on offer as orders. Goods matches no foreign key and comes last. The
  // nested ids are chosen although they were not stored.
  expect(drawTree(value.currentTreeItems)).toBe(
    "+_id +town email orders " +
      "+friends(+id customer_id friend_id +note customers customers_friend_id order_items) " +
      "+goods(+id +name details total)",
  );
  expect(validateJdvObjectFields(value)).toEqual([]);
  toggleOperation(tree, row("friends"), "INSERT");
  toggleOperation(tree, value.currentTreeItems[0], "UPDATE");
  // Options of a nested table lie on its field, those of the root on its object. INSERT was stored
  // as true and turns false; UPDATE was absent and turns true.
  expect(row("friends").field.options).toEqual({ dataMappingViewInsert: false });
  expect(value.jdvObjects[0].options).toEqual({
    dataMappingViewDelete: true,
    dataMappingViewUpdate: true,
  });

  // A new root table starts a design afresh, and nothing of the stored view is carried over.
  updateJdvObjectRootTable(tree, { table: "products" });
  await tree.load();
  expect(drawTree(value.currentTreeItems)).toBe("+_id name details total");
});

it("does not accept a design while fields are missing, and reads them again", async () => {
  const value = editorValue("customers", { id: "v", objects: structuredClone(storedObjects) });
  const { backend } = shopBackend();
  // The original is kept before it is replaced, so that the other tables can still be read and
  // orders can recover later.
  const read = backend.getJdvTableColumnsWithReferences;
  let isDown = true;
  backend.getJdvTableColumnsWithReferences = async (schema, table) => {
    if (isDown && table === "orders") throw new Error("Gone away");
    return read(schema, table);
  };
  const { failures, row, tree } = await startTree(value, backend);
  // Starting still resolves when a nested table fails: the error goes to the failure event, and
  // the checks refuse the design until the fields are there.
  expect([failures, validateJdvObjectFields(value)]).toEqual([
    [new Error("Gone away")],
    ["The fields could not be loaded."],
  ]);
  isDown = false;
  // Expanding a failed table reads it again, whereas a load that is running or done would be
  // reused.
  expand(tree, row("friends"));
  await tree.load(row("friends"));
  expect([drawTree(row("friends").children!), validateJdvObjectFields(value)]).toEqual([
    "+id customer_id friend_id +note customers customers_friend_id order_items",
    [],
  ]);
  expect(row("friends").validators.has(JdvValidationKind.ObjectReference)).toBe(false);
});
