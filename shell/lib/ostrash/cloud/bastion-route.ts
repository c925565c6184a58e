import type { CloudAccounts, CloudResource } from "./accounts";
import type { ResourceKind } from "./sample-accounts";

/** Refuses a connection through a bastion that is closed, or to a DB System that is off. */
export function checkRoute(options: Record<string, unknown>, cloud: CloudAccounts): void {
  const text = (name: string) => String(options[name] ?? "").trim();
  const dbSystemId = text("ostra-db-system-id");
  if (!dbSystemId) return;
  const profile = cloud.profile(text("profile-name"));
  const find = (what: string, id: string, kind: ResourceKind): CloudResource => {
    try {
      return cloud.find(profile, id, kind);
    } catch (error) {
      const message = `The ${what} of this connection was not found in the profile "${profile.profile}".`;
      throw new Error(message, { cause: error });
    }
  };
  const way = [
    { what: "bastion", ...find("bastion", text("bastion-id"), "bastions") },
    { what: "DB System", ...find("DB System", dbSystemId, "dbSystems") },
  ];
  for (const { display_name, lifecycle_state: state, name = display_name, what } of way as Array<
    CloudResource & { what: string }
  >) {
    if (state !== "ACTIVE") throw new Error(`The ${what} "${name}" is ${state.toLowerCase()}.`);
  }
}
