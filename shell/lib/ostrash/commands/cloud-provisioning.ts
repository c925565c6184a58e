import {
  availabilityDomains,
  availableRegions,
  computeShapes,
  dbSystemShapes,
  networksOf,
  subnetsOf,
} from "../cloud/provisioning";
import { accountsOf, type CloudCall, inCloud } from "./cloud";
import type { CommandFamily } from "./command";

/** What the cloud offers to those who make something new there. */
export const cloudProvisioning = {
  /** Every lookup names its profile, so there is nothing to remember. */
  "set.current_config_profile": (args, context) => {
    accountsOf(context).profile(args.text("profile_name"));
    const region = args.optionalText("region");
    if (region && !availableRegions.includes(region)) {
      throw new Error(`There is no region "${region}".`);
    }
  },
  "get.regions": () => availableRegions.map((name) => ({ name })),
  "list.availability_domains": inCloud((call) => {
    requireAccess(call);
    return availabilityDomains(call.profile);
  }),
  "list.db_system_shapes": inCloud((call) => {
    requireAccess(call);
    const uses = (call.args.optionalText("is_supported_for") ?? "DBSYSTEM").split(/\s*,\s*/);
    return dbSystemShapes.filter((one) => one.is_supported_for.some((use) => uses.includes(use)));
  }),
  "list.compute_shapes": inCloud((call) => {
    requireAccess(call);
    return computeShapes;
  }),
  "list.networks": inCloud(({ cloud, profile, args }) =>
    networksOf(cloud, profile, args.optionalText("compartment_id") || profile.tenancy),
  ),
  "list.subnets": inCloud(({ cloud, profile, args }) =>
    subnetsOf(cloud, profile, args.text("network_id")),
  ),
} satisfies Partial<CommandFamily<"vesk">>;

/** Whoever may not see the DB Systems of a compartment cannot make one there. */
function requireAccess({ cloud, profile, args }: CloudCall<"compartment_id">): void {
  const compartmentId = args.optionalText("compartment_id");
  if (compartmentId) cloud.list(profile, compartmentId, "dbSystems");
}
