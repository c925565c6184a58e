import { quoted } from "../../../../../protocol/quoted-names";
import { queryRows } from "../../sessions/query-rows";
import type { WorkingSession } from "../../sessions/working-session";
import { procedureOf } from "../grants";
import type { MetadataRow } from "../metadata/metadata";
import { isAllowed, type Operation, operationOf } from "../privileges";
import type { Catalog, ServedObject, ServedService } from "./catalog";
import { Refusal, refusalOf } from "./refusal";

/** Refuses what none of the user's roles allows at a place. */
export function checkRoles(
  user: MetadataRow | undefined,
  operation: Operation,
  { object, service }: { object?: ServedObject; service: ServedService },
  catalog: Catalog,
): void {
  if (!user) throw new Refusal(401, "Sign in first.");
  const own = catalog.userRoles.filter(({ user_id: id }) => id === user.id);
  if (own.length === 0) throw new Refusal(403, "Your account may not use this service.");
  const place = {
    serviceId: service.row.id,
    service: String(service.row.url_context_root),
    ...(object && {
      schema: String(object.schema.request_path),
      object: String(object.row.request_path),
    }),
  };
  const roles = own.map(({ role_id: id }) => String(id));
  if (isAllowed(roles, operation, place, catalog)) return;
  throw new Refusal(403, `Your roles do not allow ${operation} here.`);
}

/**
 * Asks the procedure that decides about requests for an object, if somebody has named one. It is given
 * the id of the user, if one has signed in, the schema, the object and the operation, and tells in its
 * last parameter whether the request is allowed:
 * `(IN user BINARY(16), IN schema_name TEXT, IN object_name TEXT, IN operation TEXT, OUT allowed BOOL)`
 */
export async function checkByProcedure(
  session: WorkingSession,
  { routine, row, schema }: ServedObject,
  method: string,
  userId?: string,
): Promise<void> {
  const procedure = procedureOf(row, String(schema.name));
  if (!procedure) return;
  const operation = operationOf(method, routine !== undefined);
  await queryRows(session, "SET @rest_allowed = NULL");
  const sql = `CALL ${quoted(...procedure)}(FROM_BASE64(?), ?, ?, ?, @rest_allowed)`;
  const refused = "The procedure that authorizes requests";
  try {
    await queryRows(session, sql, [userId ?? null, schema.name, row.name, operation]);
  } catch (error) {
    const parameters = "(user, schema, object, operation, OUT allowed)";
    const { message } = refusalOf(error);
    const reason = (error as Error).message;
    throw new Refusal(403, `${refused} takes ${parameters}. ${message}`, reason);
  }
  const [{ allowed }] = await queryRows(session, "SELECT @rest_allowed AS allowed");
  if (!Number(allowed)) throw new Refusal(403, `${refused} does not allow this one.`);
}
