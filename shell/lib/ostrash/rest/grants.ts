import { nameText, quoted } from "../../../../protocol/quoted-names";
import { isRecord } from "../arguments";
import { isSystemSchema, sameName } from "../engines/ostra/types/names";
import { type QueriedRow, queryRows } from "../sessions/query-rows";
import type { RestMetadata } from "./metadata/metadata";
import { metadataSchema, orderColumn, tableName } from "./metadata/tables";

/** The account with which the HTTP service works. */
export const restUser = { user: "ostra_rest_service", host: "localhost" };
export const restAccount = `'${restUser.user}'@'${restUser.host}'`;

/** Privileges by what they are held on, as in "TABLE `shop`.`customers`". */
export type Grants = Record<string, string[]>;

/** What the account needs on any server. It enters the accounts of the server that sign in. */
const usualGrants: Grants = {
  [`\`${metadataSchema}\`.*`]: ["SELECT"],
  [tableName("user")]: ["INSERT"],
  [tableName("user_role")]: ["INSERT"],
  [tableName("config")]: ["UPDATE"],
};

const writes: ReadonlyArray<[option: string, privilege: string]> = [
  ["dataMappingViewInsert", "INSERT"],
  ["dataMappingViewUpdate", "UPDATE"],
  ["dataMappingViewDelete", "DELETE"],
];

/** The schema and name of the procedure that decides about requests for an object, if there is one. */
export function procedureOf(
  { auth_stored_procedure: written }: Record<string, unknown>,
  schema: string,
): [schema: string, name: string] | undefined {
  if (typeof written !== "string" || !written.trim()) return undefined;
  const parts = written.split(".").map((part) => part.trim().replace(/^`(.*)`$/, "$1"));
  // Without a schema it lies in the object's own.
  return parts.length > 1 ? [parts[0], parts.slice(1).join(".")] : [schema, parts[0]];
}

/** What is needed to serve a published object, and nothing more. */
function neededGrants(
  record: Record<string, unknown>,
  schema: unknown,
  objects: unknown[],
): Grants {
  const { name, object_type: type } = record;
  const object = quoted(String(schema), String(name));
  const procedure = procedureOf(record, String(schema));
  const grants: Grants = procedure ? { [`PROCEDURE ${quoted(...procedure)}`]: ["EXECUTE"] } : {};
  if (type === "SCRIPT") return grants;
  if (type === "PROCEDURE" || type === "FUNCTION") {
    return { ...grants, [`${type} ${object}`]: ["EXECUTE"] };
  }
  const need = (table: string, options: unknown) => {
    const allowed = isRecord(options) ? writes.filter(([option]) => options[option]) : [];
    grants[`TABLE ${table}`] = [
      ...new Set([
        "SELECT",
        ...(grants[`TABLE ${table}`] ?? []),
        ...allowed.map(([, privilege]) => privilege),
      ]),
    ];
  };
  for (const { fields, options } of objects.filter(isRecord)) {
    need(object, options);
    for (const field of Array.isArray(fields) ? fields.filter(isRecord) : []) {
      const reference = field.object_reference;
      if (!isRecord(reference) || !(field.enabled || reference.unnest)) continue;
      const mapping = reference.reference_mapping as Record<string, string>;
      need(quoted(mapping.referenced_schema, mapping.referenced_table), reference.options);
    }
  }
  return grants;
}

/** Privileges that only `grants` has. */
export function missingGrants(grants: Grants, others: Grants): Grants {
  const missing = Object.entries(grants).map(([target, privileges]) => [
    target,
    privileges.filter((privilege) => !others[target]?.includes(privilege)),
  ]);
  return Object.fromEntries(missing.filter(([, privileges]) => privileges.length > 0));
}

function joinGrants(all: Grants[]): Grants {
  const joined: Grants = {};
  for (const grants of all) {
    for (const [target, privileges] of Object.entries(grants)) {
      joined[target] = [...new Set([...(joined[target] ?? []), ...privileges])];
    }
  }
  return joined;
}

/** With the rights of whoever publishes: nobody can open to others what is closed to them. */
async function grant({ session }: RestMetadata, grants: Grants): Promise<void> {
  for (const [target, privileges] of Object.entries(grants)) {
    await queryRows(session, `GRANT ${privileges.join(", ")} ON ${target} TO ${restAccount}`);
  }
}

/** What has gone meanwhile needs no revoking. */
async function revoke({ session }: RestMetadata, grants: Grants): Promise<void> {
  for (const [target, privileges] of Object.entries(grants)) {
    const sql = `REVOKE ${privileges.join(", ")} ON ${target} FROM ${restAccount}`;
    await queryRows(session, sql).catch(() => {});
  }
}

interface Published {
  /** Change with the object, and with the schema that decides who reaches it. */
  text: string;
  schemaText: string;
  /** Of its mappings, which keep them when they are changed. */
  mappingIds: unknown[];
  needsLogin: boolean;
  isEnabled: boolean;
  grants(): Promise<Grants>;
}

/** Mappings are long, and a change touches few of them: only those that are asked for are read. */
async function publishedObjects(metadata: RestMetadata): Promise<Map<unknown, Published>> {
  const services = await metadata.list("service");
  const schemas = await metadata.list("db_schema");
  const mappings = new Map<unknown, QueriedRow[]>();
  const sql = `SELECT id, db_object_id, SHA2(definition, 256) AS digest FROM ${tableName("object")} ORDER BY ${orderColumn}`;
  for (const mapping of await queryRows(metadata.session, sql)) {
    const { db_object_id: owner } = mapping;
    mappings.set(owner, [...(mappings.get(owner) ?? []), mapping]);
  }
  const objects = await metadata.list("db_object");
  return new Map(
    objects.map((one) => {
      const schema = schemas.find(({ id }) => id === one.db_schema_id);
      const service = services.find(({ id }) => id === schema?.service_id);
      const needsLogin = Boolean(one.requires_auth || schema?.requires_auth);
      const isEnabled = [one, schema, service].every((each) => each?.enabled === 1);
      const own = mappings.get(one.id) ?? [];
      const mappingIds = own.map(({ id }) => id);
      const text = JSON.stringify([one, own]);
      const grants = async () => {
        const all = await metadata.list("object", { db_object_id: one.id });
        const definitions = all.map(({ definition }) => definition);
        return neededGrants(one, schema?.name, definitions);
      };
      const schemaText = JSON.stringify(schema);
      return [one.id, { grants, isEnabled, mappingIds, needsLogin, schemaText, text }];
    }),
  );
}

/** What all published objects need. */
async function allNeeded(metadata: RestMetadata): Promise<Grants> {
  const schemas = await metadata.list("db_schema");
  const mappings = await metadata.list("object");
  const needed = (await metadata.list("db_object")).map((one) => {
    const schema = schemas.find(({ id }) => id === one.db_schema_id);
    const own = mappings.filter(({ db_object_id: id }) => id === one.id);
    const definitions = own.map(({ definition }) => definition);
    return neededGrants(one, schema?.name, definitions);
  });
  return joinGrants(needed);
}

/** Gives the account what it needs on any server. More it gets from those who publish something. */
export const grantUsual = (metadata: RestMetadata) => grant(metadata, usualGrants);

const targetForm = /^(?:(?:TABLE|PROCEDURE|FUNCTION) )?`(?:[^`]|``)*`\.(?:\*|`(?:[^`]|``)*`)$/;

/** As noted. Other accounts may write there, too, and what they write must not become a statement. */
async function heldGrants(metadata: RestMetadata): Promise<Grants> {
  const { grants } = await metadata.config();
  const noted = Object.entries((grants ?? {}) as Grants).filter(
    ([target, privileges]) => targetForm.test(target) && /^[A-Z,]+$/.test(String(privileges)),
  );
  return Object.fromEntries(noted);
}

/** What the tables and routines are that an account can reach one by one, as SHOW GRANTS tells it. */
export function grantsIn(lines: string[]): Grants {
  const form = /^GRANT (.+) ON (?:(PROCEDURE|FUNCTION) )?(`(?:[^`]|``)*`\.`(?:[^`]|``)*`) TO /;
  const all = lines.flatMap((line) => {
    const [, privileges, kind = "TABLE", target] = form.exec(line) ?? [];
    return privileges ? [[`${kind} ${target}`, privileges.split(", ")]] : [];
  });
  return Object.fromEntries(all);
}

/**
 * What a change opens with the rights of who makes it, even if somebody else has done so before. Objects that
 * were written into the tables by who must not open them stay closed, as long as nobody designs them anew.
 */
async function openedBy(
  one: Published,
  before: Published | undefined,
  reached: Grants,
): Promise<Grants> {
  const isSameMapping = before?.mappingIds.some((id) => one.mappingIds.includes(id));
  if (!before || (one.mappingIds.length > 0 && !isSameMapping)) return one.grants();
  if (before.text === one.text && before.schemaText === one.schemaText) return {};
  return missingGrants(await one.grants(), missingGrants(await before.grants(), reached));
}

/**
 * The tables and routines that requests without a login reach by a change, and didn't before. What comes switched
 * off counts, too: who switches it on later doesn't see what it opens. Rejects where it is the server's own.
 */
export async function openedToAll(
  metadata: RestMetadata,
  outside: RestMetadata,
  reached: Grants,
): Promise<string[]> {
  const before = await publishedObjects(outside);
  const opened: Grants[] = [];
  for (const [id, one] of await publishedObjects(metadata)) {
    const grants = await openedBy(one, before.get(id), reached);
    const own = Object.keys(grants).map(namesIn).find(isOfServer);
    if (own)
      throw new Error(`${nameText(...own)} is the server's own. No loaded service opens it.`);
    if (!one.needsLogin) opened.push(grants);
  }
  const served: Grants[] = [];
  for (const one of before.values()) {
    if (one.isEnabled && !one.needsLogin) served.push(await one.grants());
  }
  const named = joinGrants(served);
  // Others can have written there what the service doesn't reach.
  const open = missingGrants(named, missingGrants(named, reached));
  const added = missingGrants(joinGrants(opened), open);
  return Object.entries(added).map(([target, privileges]) => {
    const name = nameText(...namesIn(target));
    // Who allows others to read does not expect them to change anything.
    return /^(SELECT|EXECUTE)$/.test(String(privileges))
      ? name
      : `${name} (${privileges.join(", ")})`;
  });
}

const namesIn = (target: string) =>
  Array.from(target.matchAll(/`((?:[^`]|``)*)`/g), ([, name]) => name.replaceAll("``", "`"));

const isOfServer = ([schema]: string[]) =>
  isSystemSchema(schema) || sameName(schema, metadataSchema);

/**
 * Lets the HTTP service reach what a change publishes, beside what it has `reached` before. GRANT would end the
 * transaction, so it runs in a session outside. Answers whether the service may hold more than it needs now.
 */
export async function grantNeeded(
  metadata: RestMetadata,
  outside: RestMetadata,
  reached: Grants,
): Promise<boolean> {
  const held = await heldGrants(metadata);
  const before = await publishedObjects(outside);
  const after = await publishedObjects(metadata);
  const opened: Grants[] = [];
  for (const [id, one] of after) opened.push(await openedBy(one, before.get(id), reached));
  const changed = joinGrants(opened);
  const missing = missingGrants(changed, held);
  try {
    await grant(outside, changed);
  } catch (error) {
    await revoke(outside, missing);
    throw error;
  }
  await metadata.changeConfig({ grants: joinGrants([held, missing]) });
  // Only what has changed or gone can have needed more before.
  return [...before].some(([id, { schemaText, text }]) => {
    const now = after.get(id);
    return now?.text !== text || now.schemaText !== schemaText;
  });
}

/** Takes back what no published object needs any more, now that this is stored. */
export async function revokeSurplus(metadata: RestMetadata, outside: RestMetadata): Promise<void> {
  await metadata.change(async () => {
    const needed = await allNeeded(metadata);
    await revoke(outside, missingGrants(await heldGrants(metadata), needed));
    await metadata.changeConfig({ grants: needed });
  });
}
