/*
 * Carries out the statements about REST roles: making, dropping, granting, revoking and showing
 * them. The handlers take their words from the reader first and return an async function that does
 * the work against a place, so reading is over before a command runs. Roles are found by caption,
 * and the ids found that way go into the commands. A grant can hand back a small table with a note
 * when its effect differs from what its words suggest.
 */
import { quotedName } from "../../../../../protocol/quoted-names";
import { loginName } from "../../rest/login-name";
import { fullAccess, operations } from "../../rest/privileges";
import { grantStatements, matches } from "../../rest/role-statements";
import { clausesOf, readClauses, withClauses } from "./clauses";
import { type Definition, put } from "./definition";
import { type Found, findApp, findUser, missing, type Place } from "./place";
import type { RestReader } from "./reader";
import { type Show, type Table, table } from "./showing";

/** `name ON SERVICE /service`. Without a place, and for "ANY SERVICE", the role alone counts. */
interface RoleChoice {
  name: string;
  service?: string;
}

/**
 * The properties are evaluated in the order they are written, so the name leaves the reader before
 * the service does. The extra words are accepted beside ON to introduce the service.
 */
function readRole(reader: RestReader, ...words: string[]): RoleChoice {
  return { name: reader.name(), service: readRoleService(reader, ...words) };
}

/**
 * "ON SERVICE /app" and "ON /app" both give "/app", since the word SERVICE is optional. "ON ANY
 * SERVICE" gives undefined, just as when no introducing word follows.
 */
function readRoleService(reader: RestReader, ...words: string[]): string | undefined {
  if (!["ON", ...words].some((word) => reader.take(word))) return undefined;
  if (reader.take("ANY SERVICE")) return undefined;
  reader.take("SERVICE");
  return reader.path();
}

/**
 * Without a service the filter is empty and the caption alone decides. The comparison is exact,
 * and if a caption occurs twice, the first in the list is taken.
 */
async function findRole(place: Place, { name, service }: RoleChoice): Promise<Found | undefined> {
  const where = service === undefined ? {} : { service_id: (await place.service(service)).id };
  const all: Found[] = await place.run("list.roles", where);
  return all.find((one) => one.caption === name);
}

/**
 * For work that cannot go on without the role. Dropping and creating use findRole instead, because
 * there an absent role is an ordinary result.
 */
const getRole = async (place: Place, choice: RoleChoice): Promise<Found> =>
  (await findRole(place, choice)) ?? missing(`REST role "${choice.name}"`);

export const role: Definition = {
  create: (reader, mode) => {
    const name = reader.name();
    const parent = reader.take("EXTENDS") ? reader.name() : undefined;
    const service = readRoleService(reader);
    const { comments, ...values } = withClauses({}, readClauses(reader, clausesOf.role));
    return async (place) => {
      // Parent and service are looked up before put is called, so an unknown one ends the
      // statement even if the role itself exists already. The parent is searched by name alone,
      // whatever service the new role belongs to.
      const value = {
        ...{ ...values, caption: name, description: comments },
        parent_id: parent === undefined ? null : (await getRole(place, { name: parent })).id,
        service_id: service === undefined ? null : (await place.service(service)).id,
      };
      // The search for an existing role leaves the service out, so a role with this name at
      // another service counts as existing, too.
      await put(`REST role "${name}"`, await findRole(place, { name }), mode, {
        add: () => place.run("add.role", value),
        update: ({ id }) => place.run("update.role", { role_id: id, value }),
      });
    };
  },
  alter: (reader) => reader.fail(),
  drop: (reader) => {
    const choice = readRole(reader);
    return async (place) => {
      const found = await findRole(place, choice);
      // Undefined tells the caller that there is nothing to drop; otherwise it gets the command
      // and its arguments to run.
      return found && ["delete.role", { role_id: found.id }];
    };
  },
};

/** `GRANT REST ROLE clerk TO eve@app`, `GRANT REST READ, UPDATE ON SERVICE /service TO clerk` */
export function changeGrants(
  reader: RestReader,
  isGrant: boolean,
): (place: Place) => Promise<Table | undefined> {
  const link = isGrant ? "TO" : "FROM";
  if (reader.take("ROLE")) {
    // No extra word is passed here: in "REVOKE REST ROLE clerk FROM eve@app", readRole would
    // otherwise take FROM as the start of a service, and the link expected next would be gone.
    const choice = readRole(reader);
    reader.expect(link);
    const name = reader.name();
    reader.expect("@");
    const app = reader.name();
    const comments = isGrant && reader.take("COMMENT") ? reader.text() : undefined;
    return async (place) => {
      const user = (await findUser(place, name, app)) ?? missing(`REST user "${name}"`);
      const found = await getRole(place, choice);
      const args = { user_id: user.id, role_id: found.id, comments };
      await place.run(isGrant ? "add.user_role" : "delete.user_roles", args);
      // A note makes sense just after granting a lesser role. Revoking, or granting full access
      // itself, ends here.
      if (!isGrant || found.id === fullAccess) return undefined;
      // Read after the grant, this list shows whether the user also holds full access, which would
      // make the new role no restriction at all.
      const held: Found[] = await place.run("list.user_roles", { user_id: user.id });
      if (!held.some(({ role_id: id }) => id === fullAccess)) return undefined;
      const note = `"${name}" has "Full Access", too, and may still do everything.`;
      const revoke = `REVOKE REST ROLE "Full Access" FROM ${quotedName(name)}@${quotedName(app)};`;
      return { names: ["note", "to_change_that"], rows: [[note, revoke]] };
    };
  }
  const wanted: string[] = [];
  // At least one operation is required, and each comma demands another.
  do wanted.push(reader.takeOneOf(...operations));
  while (reader.take(","));
  reader.expect("ON");
  const hasService = reader.take("SERVICE") || reader.is("path", "name");
  const service = hasService ? reader.path() : undefined;
  const schema_path = reader.take("SCHEMA") ? reader.path() : undefined;
  // Either a service or a schema has to be named; an object can be given only behind a schema.
  if (!hasService && schema_path === undefined) reader.fail();
  const object_path = schema_path && reader.take("OBJECT") ? reader.path() : undefined;
  reader.expect(link);
  const choice = readRole(reader);
  return async (place) => {
    const { caption, id: role_id, service_id } = await getRole(place, choice);
    // A grant that names just a schema still needs a service path, so it takes the one of the
    // service found without a path.
    const service_path = service ?? (await place.service()).url_context_root;
    place.checkService(service_path);
    // Revoking skips this check, so a privilege can still be removed after its schema or object is
    // gone.
    if (isGrant) await checkPlace(place, [service_path, schema_path, object_path]);
    await place.run(`${isGrant ? "add" : "delete"}.role_privilege`, {
      ...{ role_id, operations: wanted, service_path, schema_path, object_path },
    });
    // A role without a service is not bound to one, so there is nothing to point out.
    if (!isGrant || !service_id) return undefined;
    const { url_context_root: own } = await place.run("get.service", { service_id });
    // A role made for /crm but granted something on /shop gets the note, because the granted path
    // does not match the role's own service.
    if (matches(service_path, own)) return undefined;
    const note = `The role "${caption}" holds for ${own} alone.`;
    return { names: ["note"], rows: [[note]] };
  };
}

/** A misspelt path would allow nothing. From the first wildcard on, whatever matches later is meant. */
async function checkPlace(
  place: Place,
  [service, schema, object]: Array<string | undefined>,
): Promise<void> {
  // An undefined part ends the check like a wildcard does. For "/app", "/s*", "/film" the service
  // is looked up, and neither schema nor object is.
  const isOne = (path?: string): path is string => path !== undefined && !/[*?]/.test(path);
  if (!isOne(service)) return;
  await place.service(service);
  if (!isOne(schema)) return;
  const { id } = await place.schema({ service, schema });
  if (!isOne(object)) return;
  // The id of the schema found just before limits the list, so an object with the same path in
  // another schema does not count.
  const all: Found[] = await place.run("list.db_objects", { schema_id: id });
  if (!all.some((one) => one.request_path === object)) missing(`REST object ${object}`);
}

/** What can be shown of roles, by the words behind SHOW. */
export const shownOfRoles: Readonly<Record<string, Show>> = {
  "CREATE REST ROLE": (reader) => {
    const choice = readRole(reader);
    return async (place) => {
      const { id } = await getRole(place, choice);
      const text = await place.run("get.role_create_statement", { role_id: id });
      return { names: ["CREATE REST ROLE"], rows: [[text]] };
    };
  },
  "REST ROLES": (reader) => showRoles(reader),
  "REST GRANTS": (reader) => showGrants(reader),
};

/**
 * As a const declared below shownOfRoles, it is reached there through an arrow function; naming it
 * directly would throw when the module loads.
 */
const showRoles: Show = (reader) => {
  const service = readRoleService(reader, "FROM");
  const isOfUsers = reader.take("FOR");
  const userName = isOfUsers && !reader.take("@") ? reader.name() : undefined;
  if (userName !== undefined) reader.expect("@");
  const appName = isOfUsers ? reader.name() : undefined;
  return async (place) => {
    const where = service === undefined ? {} : { service_id: (await place.service(service)).id };
    const all: Found[] = await place.run("list.roles", where);
    const services: Found[] = await place.run("list.services");
    const held = appName === undefined ? undefined : await rolesOfUsers(place, appName, userName);
    // Undefined means no user was asked for and keeps all roles, whereas an empty set hides them
    // all.
    const shown = all.filter(({ id }) => !held || held.has(id));
    return table(shown, {
      name: (one) => one.caption,
      // The parent is sought in the whole list, not in the shown one, so it is named even if the
      // users do not hold it. With a service filter, a parent outside that list comes out as null.
      extends: (one) => all.find(({ id }) => id === one.parent_id)?.caption,
      service: (one) => services.find(({ id }) => id === one.service_id)?.full_service_path,
      comments: (one) => one.description,
    });
  };
};

async function rolesOfUsers(place: Place, appName: string, userName?: string) {
  const app = (await findApp(place, appName)) ?? missing(`REST authentication app "${appName}"`);
  const users: Found[] = await place.run("list.users", { auth_app_id: app.id });
  const meant = users.filter((one) => userName === undefined || loginName(one) === userName);
  // A named user has to exist, but an app without users is fine and gives an empty set.
  if (userName !== undefined && meant.length === 0) missing(`REST user "${userName}"`);
  const links: Found[][] = [];
  for (const { id } of meant) links.push(await place.run("list.user_roles", { user_id: id }));
  // The set drops the duplicates that arise when several users hold the same role.
  return new Set(links.flat().map(({ role_id: id }) => id));
}

/** As statements that grant the same again. */
const showGrants: Show = (reader) => {
  reader.expect("FOR");
  const choice = readRole(reader, "FROM");
  return async (place) => {
    const { caption, id } = await getRole(place, choice);
    const all: Found[] =
      id === fullAccess
        ? operations.map((operation) => ({ id, operation, service_path: "/*" }))
        : await place.run("list.role_privileges", { role_id: id });
    const rows = grantStatements(all, caption).map((text) => [text]);
    return { names: [`REST grants for ${caption}`], rows };
  };
};
