import { quoted } from "../../../../protocol/quoted-names";
import { pathText } from "../../../../protocol/rest-statement";
import type { QueriedRow } from "../sessions/query-rows";
import type { MetadataRow, RestMetadata } from "./metadata/metadata";
import { fullAccess } from "./privileges";
import { roleStatement } from "./statements";
import { wildcard } from "./wildcards";

/** A role as a service knows it. */
export interface ServiceRole {
  role: MetadataRow;
  /** What it may do there, with the path of the service alone instead of wildcards. */
  privileges: MetadataRow[];
}

/** Who may do something with a service. Roles stand behind those that they extend. */
export async function rolesOfService(
  metadata: RestMetadata,
  { id, url_context_root: path }: MetadataRow,
): Promise<ServiceRole[]> {
  const all = await metadata.list("role");
  const privileges: MetadataRow[] = [];
  for (const one of await metadata.list("role_privilege")) {
    if (!matches(one.service_path, path) || !(await leadsSomewhere(metadata, id, one))) continue;
    privileges.push({ ...one, service_path: path });
  }
  /** With all that it extends, the first of them first. Roles of other services count for nothing here. */
  const lineOf = (role?: MetadataRow): MetadataRow[] => {
    if (!role || role.id === fullAccess || (role.service_id && role.service_id !== id)) return [];
    return [...lineOf(all.find((one) => one.id === role.parent_id)), role];
  };
  const isUsed = (role: MetadataRow) =>
    role.service_id === id || privileges.some((one) => one.role_id === role.id);
  const roles = new Set(
    all
      .map(lineOf)
      .filter((line) => line.some(isUsed))
      .flat(),
  );
  return Array.from(roles, (role) => ({
    role,
    privileges: privileges.filter((one) => one.role_id === role.id),
  }));
}

/**
 * The statements that give a service back its roles, and these what they may do there. A role that a server
 * has already stays as it is, and gets no rights on other services.
 */
export async function serviceRoleStatements(
  metadata: RestMetadata,
  service: MetadataRow,
): Promise<string[]> {
  const statements: string[] = [];
  for (const { privileges, role } of await rolesOfService(metadata, service)) {
    const grants = grantStatements(privileges, String(role.caption));
    statements.push(await roleStatement(metadata, role.id, service.id), ...grants);
  }
  return statements;
}

/** The statements that grant the same again, one for each place. */
export function grantStatements(privileges: readonly QueriedRow[], role: string): string[] {
  const granted = new Map<string, Set<unknown>>();
  for (const one of privileges) {
    const place = ["service", "schema", "object"]
      .filter((part) => one[`${part}_path`])
      .map((part) => `${part.toUpperCase()} ${pathText(String(one[`${part}_path`]))}`)
      .join(" ");
    granted.set(place, (granted.get(place) ?? new Set()).add(one.operation));
  }
  return Array.from(
    granted,
    ([place, names]) => `GRANT REST ${[...names].join(", ")} ON ${place} TO ${quoted(role)};`,
  );
}

export const matches = (pattern: unknown, path: unknown) =>
  !pattern || wildcard(String(pattern)).test(String(path));

/** What was deleted can still be named, which a new grant could not do. */
async function leadsSomewhere(
  metadata: RestMetadata,
  service_id: string,
  { object_path: object, schema_path: schema }: MetadataRow,
): Promise<boolean> {
  if (!schema || isPattern(schema)) return true;
  const [found] = await metadata.list("db_schema", { service_id, request_path: schema });
  if (!found || !object || isPattern(object)) return found !== undefined;
  const where = { db_schema_id: found.id, request_path: object };
  return (await metadata.list("db_object", where)).length > 0;
}

const isPattern = (path: unknown) => /[*?]/.test(String(path));
