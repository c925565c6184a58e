import { expect, it } from "vitest";
import { type Account, accountKey } from "../account";
import { objectGrants } from "../object-privileges";
import { objectCatalogues } from "./catalogues";
import { Inheritance } from "./inheritance";
import { type AccountRights, changedFrom, listsToSend } from "./lists-to-send";
import {
  assignedTo,
  columnTargets,
  directPrivileges,
  mergeLoadedTargets,
  type ObjectRights,
  objectTarget,
  revokeInherited,
  schemaChildren,
  schemaTargets,
  updateAssigned,
} from "./object-rights";

const account = (user: string, more: Partial<Account> = {}) =>
  ({
    id: accountKey(user, "%"),
    user,
    host: "%",
    roles: [],
    defaultRoles: [],
    globalPrivileges: [],
    schemaPrivileges: {},
    tablePrivileges: [],
    routinePrivileges: [],
    columnPrivileges: [],
    partialRevokes: {},
    ...more,
  }) as unknown as Account;

const entries = ["SELECT", "INSERT", "DELETE"].map((privilege) => ({
  privilege,
  category: "Tables",
  description: "",
}));

const shop = objectTarget({ kind: "schema", schema: "shop" }, true);
const orders = objectTarget({ kind: "table", schema: "shop", table: "orders" }, true);

function open(subject: Account, accounts: Account[] = [], partialRevokesEnabled = true) {
  const privileges = directPrivileges(objectGrants(subject));
  const catalogues = objectCatalogues(entries, privileges);
  const objects: ObjectRights = {
    catalogues,
    inheritance: new Inheritance(subject, accounts, catalogues, partialRevokesEnabled),
    partialRevokesEnabled,
    targets: [shop, orders],
    privileges,
    revoked: new Map(),
    selectedTargetId: "",
    loadChildren: async () => [],
  };
  const { defaultRoles, globalPrivileges, roles } = subject;
  return { roles, defaultRoles, globalPrivileges, objects };
}

/** What goes to the server, a line each. */
async function sent(
  subject: Account,
  edit: (rights: AccountRights) => Partial<AccountRights>,
  {
    accounts = [],
    partially = true,
  }: {
    accounts?: Account[];
    partially?: boolean;
  } = {},
): Promise<string[]> {
  const opened = open(subject, accounts, partially);
  const edited = { ...opened, ...edit(opened) };
  const lines: string[] = [];
  const backend = {
    setOstraUserRoles: async (_user: string, _host: string, roles: string[], defaults: string[]) =>
      lines.push(`roles: ${roles} / ${defaults}`),
    setOstraUserGlobalPrivileges: async (_user: string, _host: string, list: string[]) =>
      lines.push(`global: ${list}`),
    setOstraUserObjectPrivileges: async (
      _user: string,
      _host: string,
      target: { objectName: string | null; schema: string },
      list: string[],
    ) => lines.push(`${target.objectName ?? target.schema}: ${list}`),
  };
  for (const request of listsToSend(subject, accounts, opened, edited)) {
    await request.send(backend as never);
    if (request.kept) lines.push(`kept: ${request.kept}`);
    if (request.held) lines.push(`held: ${request.held}`);
  }
  return lines;
}

const assign =
  (target: typeof shop, ...list: string[]) =>
  ({ objects }: AccountRights) => ({ objects: updateAssigned(objects, target, list) });

it("leaves alone what others have granted and revoked since the dialog opened", () => {
  const rightsOf = (table: string[], more: Partial<Account>) => {
    const grants = { schema: "shop", table: "orders", privileges: table };
    return open(account("ann", { tablePrivileges: [grants], ...more } as never));
  };
  const opened = rightsOf(["SELECT", "DELETE"], { roles: ["a@%", "b@%"], defaultRoles: ["a@%"] });
  const now = rightsOf(["SELECT", "UPDATE"], { roles: ["b@%"], globalPrivileges: ["PROCESS"] });
  const edit = {
    roles: ["a@%", "c@%"],
    objects: updateAssigned(opened.objects, orders, ["DELETE", "INSERT"]),
  };
  const edited = changedFrom(now, opened, { ...opened, ...edit });
  expect(assignedTo(edited.objects, orders)).toEqual(["UPDATE", "INSERT"]);
  expect([edited.roles, edited.globalPrivileges]).toEqual([["c@%"], ["PROCESS"]]);
});

it("sends what has changed", async () => {
  const ann = account("ann", { roles: ["a@%", "A@%"], tablePrivileges: [] });
  expect(await sent(ann, () => ({}))).toEqual([]);
  expect(await sent(ann, () => ({ roles: ["a@%"] }))).toEqual(["roles: a@% / "]);
});

it("lists for a schema all that shall hold there", async () => {
  const ann = account("ann", {
    globalPrivileges: ["SELECT", "INSERT", "PROCESS"],
    partialRevokes: { shop: ["INSERT"] },
    schemaPrivileges: { shop: ["SELECT"] },
  });
  expect(await sent(ann, assign(shop, "SELECT", "DELETE"))).toEqual(["shop: DELETE,SELECT"]);
  // What the account has everywhere is still there when it is taken off the schema.
  expect(await sent(ann, assign(shop))).toEqual(["shop: SELECT", "kept: SELECT on shop"]);
  const global = account("bob", { globalPrivileges: ["SELECT"] });
  expect(await sent(global, assign(shop, "SELECT"))).toEqual([
    "shop: SELECT",
    "held: SELECT on shop",
  ]);
  const revoke = ({ objects }: AccountRights) => ({
    objects: revokeInherited(updateAssigned(objects, shop, []), "shop", "SELECT"),
  });
  expect(await sent(ann, revoke)).toEqual(["shop: "]);
});

it("counts on the global privileges as they are saved with the same edit", async () => {
  const ann = account("ann", { globalPrivileges: ["SELECT"] });
  const edit = (rights: AccountRights) => ({
    ...assign(shop, "DELETE")(rights),
    globalPrivileges: ["INSERT"],
  });
  expect(await sent(ann, edit)).toEqual(["global: INSERT", "shop: DELETE,INSERT"]);
});

it("leaves out of a table's list what it inherits, unless that was taken away", async () => {
  const reader = account("reader", { globalPrivileges: ["DELETE"] });
  const roles = ["reader@%"];
  const ann = account("ann", { globalPrivileges: ["SELECT"], roles, defaultRoles: roles });
  const accounts = [ann, reader];
  const all = assign(orders, "SELECT", "INSERT", "DELETE");
  expect(await sent(ann, all, { accounts })).toEqual([
    "orders: INSERT",
    "held: DELETE, SELECT on shop.orders",
  ]);
  expect(await sent(ann, all, { accounts, partially: false })).toEqual([
    "orders: DELETE,INSERT,SELECT",
  ]);
  // A role that has to be chosen first gives nothing at the login.
  expect(await sent({ ...ann, defaultRoles: [] }, all, { accounts })).toEqual([
    "orders: DELETE,INSERT",
    "held: SELECT on shop.orders",
  ]);
  const onlyThere = (rights: AccountRights) => ({
    objects: revokeInherited(all(rights).objects, "shop", "SELECT"),
  });
  expect(await sent(ann, onlyThere, { accounts })).toEqual([
    "shop: ",
    "orders: INSERT,SELECT",
    "held: DELETE on shop.orders",
  ]);
});

it("shows objects that only grants know, and keeps edits when others load", () => {
  const ann = account("ann", {
    schemaPrivileges: { constructor: ["SELECT"], sys: ["SELECT"] },
    columnPrivileges: [{ schema: "shop", table: "old", column: "b", privileges: ["SELECT"] }],
    routinePrivileges: [
      { schema: "shop", routine: "f", routineType: "FUNCTION", privileges: ["EXECUTE"] },
    ],
  });
  const shown = (targets: ReturnType<typeof schemaTargets>) =>
    targets.map(({ available, hasChildren, label }) => [label, available, hasChildren]);
  expect(shown(schemaTargets(ann, ["shop", "information_schema"]))).toEqual([
    ["constructor", false, true],
    ["shop", true, true],
  ]);
  const objects = [
    { kind: "table" as const, objectName: "orders", routineType: null },
    { kind: "routine" as const, objectName: "p", routineType: "PROCEDURE" },
    { kind: "routine" as const, objectName: "l", routineType: "LIBRARY" },
  ];
  const children = schemaChildren(ann, "shop", objects);
  expect(shown(children)).toEqual([
    ["shop.old", false, true],
    ["shop.orders", true, true],
    ["shop.f", false, false],
    ["shop.p", true, false],
  ]);
  expect(shown(columnTargets(ann, { schema: "shop", table: "old" }, ["a"]))).toEqual([
    ["shop.old.a", true, false],
    ["shop.old.b", false, false],
  ]);
  const edited = updateAssigned(open(ann).objects, orders, ["SELECT"]);
  const merged = mergeLoadedTargets(edited, shop, children);
  expect([merged.targets.length, assignedTo(merged, orders)]).toEqual([5, ["SELECT"]]);
});
