import type { MetadataRow } from "./metadata/metadata";
import { wildcard } from "./wildcards";

/** The role that allows everything. */
export const fullAccess = "MQAAAAAAAAAAAAAAAAAAAA==";

export const operations = ["CREATE", "READ", "UPDATE", "DELETE"] as const;
export type Operation = (typeof operations)[number];

const operationsOfMethods: Record<string, Operation> = {
  GET: "READ",
  POST: "CREATE",
  DELETE: "DELETE",
};

/** What a request does. Nobody knows what a routine does, so it counts as a change. */
export const operationOf = (method: string, isRoutine: boolean): Operation =>
  isRoutine ? "UPDATE" : (operationsOfMethods[method] ?? "UPDATE");

/** What a request is for. Files have neither schema nor object. */
export interface RequestedPlace {
  serviceId: string;
  service: string;
  schema?: string;
  object?: string;
}

/** Whether one of these roles allows an operation, or one that they extend. */
export function isAllowed(
  roleIds: string[],
  operation: Operation,
  place: RequestedPlace,
  { privileges, roles }: { roles: MetadataRow[]; privileges: MetadataRow[] },
): boolean {
  const all = new Set(roleIds);
  // What is added on the way has its turn, too.
  for (const id of all) {
    if (id === fullAccess) return true;
    const role = roles.find((one) => one.id === id);
    if (!role || (role.service_id && role.service_id !== place.serviceId)) continue;
    const own = privileges.filter((one) => one.role_id === id && one.operation === operation);
    if (own.some((one) => covers(one, place))) return true;
    if (role.parent_id) all.add(String(role.parent_id));
  }
  return false;
}

function covers(privilege: MetadataRow, place: RequestedPlace): boolean {
  return (["service", "schema", "object"] as const).every((part) => {
    const pattern = privilege[`${part}_path`];
    return !pattern || wildcard(String(pattern)).test(place[part] ?? "");
  });
}
