import { type Account, type Grant, matchesSchema } from "../../engines/ostra/session/accounts";
import type { DumpManifest } from "./manifest";

/** An account as the new server gets it: without rights to what was left out, and roles that are not there. */
export function copiedAccount(
  account: Account,
  all: Account[],
  { schemas, leftOut }: DumpManifest,
  log: (line: string) => void,
): Account {
  const label = `'${account.user}'@'${account.host}'`;
  const isLost = ({ schema, object }: Grant) => {
    const isKept = schemas.some(({ name }) => matchesSchema(schema, name));
    const isObjectLeftOut = leftOut.some(
      (one) => object !== "" && one.object === object && matchesSchema(schema, one.schema),
    );
    const isSchemaLeftOut = leftOut.some(
      (one) => one.object === "" && matchesSchema(schema, one.schema),
    );
    return isObjectLeftOut || (isSchemaLeftOut && !isKept);
  };
  const isThere = (role: { user: string; host: string }) =>
    all.some(({ user, host }) => user === role.user && host === role.host);
  for (const { schema, object } of account.grants.filter(isLost)) {
    log(`WARNING: ${label} loses its rights to "${schema}${object && `.${object}`}"`);
  }
  for (const { user, host } of account.roles.filter((role) => !isThere(role))) {
    log(`WARNING: ${label} loses the role '${user}'@'${host}'`);
  }
  return {
    ...account,
    grants: account.grants.filter((grant) => !isLost(grant)),
    roles: account.roles.filter(isThere),
    defaultRoles: account.defaultRoles.filter(isThere),
  };
}
