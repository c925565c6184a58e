import type { MetadataRow, RestMetadata } from "../../rest/metadata/metadata";
import { fullAccess } from "../../rest/privileges";
import { matches, rolesOfService } from "../../rest/role-statements";
import { addPrivileges, addRole } from "./roles";

/** What a project says about a role of a service. Roles are known by their names. */
export interface RoleFile {
  role: Record<string, unknown>;
  parent?: string;
  /** Whether it holds for this service alone. */
  isOwn: boolean;
  privileges: Array<Record<string, unknown>>;
}

export async function roleFiles(metadata: RestMetadata, service: MetadataRow): Promise<RoleFile[]> {
  const found = await rolesOfService(metadata, service);
  return found.map(({ privileges, role: { caption, description, options, ...role } }) => ({
    role: { caption, description, options },
    parent: found.find((one) => one.role.id === role.parent_id)?.role.caption as string | undefined,
    isOwn: role.service_id === service.id,
    privileges: privileges.map(({ object_path, operation, schema_path }) => ({
      ...{ operation, schema_path, object_path },
    })),
  }));
}

/**
 * Gives a new service its roles. Those that are there already stay as they are, since the service may come from
 * elsewhere: they only get rights on it, and on no other one.
 */
export async function giveRoles(
  metadata: RestMetadata,
  service: MetadataRow,
  roles: RoleFile[],
): Promise<void> {
  const path = String(service.url_context_root);
  // It would stand for other services, too, as it does for those at other hosts.
  const served = await metadata.list("service", { url_context_root: path });
  if (/[*?]/.test(path) || served.length > 1) return;
  for (const { isOwn, parent, privileges, role } of roles) {
    // No role from elsewhere allows everything unseen.
    const all = (await metadata.list("role")).filter((one) => one.id !== fullAccess);
    const named = (name: unknown) => all.find(({ caption }) => caption === name);
    const held = named(role.caption);
    // It holds for another service alone.
    if (held?.service_id) continue;
    const { caption, description, options } = role;
    const record = { caption, description, options, parent_id: named(parent)?.id ?? null };
    const id =
      held?.id ?? (await addRole(metadata, { ...record, service_id: isOwn ? service.id : null }));
    // It may have them by a wildcard, with which they go again.
    const known = (await metadata.list("role_privilege", { role_id: id })).filter((one) =>
      matches(one.service_path, path),
    );
    for (const { object_path = null, operation, schema_path = null } of privileges) {
      const place = { schema_path, object_path };
      const isKnown = known.some((one) => isSame({ operation, ...place }, one));
      if (isKnown) continue;
      await addPrivileges(metadata, { role_id: id, service_path: path, ...place }, [operation]);
    }
  }
}

const isSame = (wanted: Record<string, unknown>, held: MetadataRow) =>
  Object.entries(wanted).every(([name, value]) => (held[name] ?? null) === value);
