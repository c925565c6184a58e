import { randomUUID } from "node:crypto";
import type { CommandArguments } from "../arguments";
import { CloudAccounts, type CloudProfile, cloudId } from "../cloud/accounts";
import { waitSeconds } from "../cloud/clock";
import { ServiceError } from "../cloud/refusals";
import type { ResourceKind } from "../cloud/sample-accounts";
import type { Request } from "../request";
import type { CommandContext, CommandFamily, CommandFunction } from "./command";

/** A command that works with one profile of the user's cloud. */
export interface CloudCall<Name extends string = never> {
  cloud: CloudAccounts;
  profile: CloudProfile;
  args: CommandArguments<Name>;
  context: CommandContext;
  request: Request;
}

export const inCloud =
  <Name extends string>(
    run: (call: CloudCall<Name>) => unknown,
  ): CommandFunction<Name | "config_profile"> =>
  (args, context, request) => {
    const cloud = accountsOf(context);
    const profile = cloud.profile(args.optionalText("config_profile"));
    return run({ cloud, profile, args, context, request });
  };

export const accountsOf = ({ store, userId }: CommandContext) => new CloudAccounts(store, userId);

const listing = (kind: ResourceKind) =>
  inCloud<"compartment_id">(({ cloud, profile, args }) =>
    cloud.list(profile, args.text("compartment_id"), kind),
  );

/** The user's cloud accounts and what is in their compartments. */
export const cloud = {
  "list.config_profiles": (_, context) => accountsOf(context).profiles(),
  "set.default_config_profile": (args, context) =>
    accountsOf(context).setCurrentProfile(args.text("profile_name")),

  "list.compartments": inCloud(({ cloud, profile, args }) => {
    const all = cloud.compartments(profile);
    const parent = args.optionalText("compartment_id");
    return parent ? all.filter(({ compartment_id }) => compartment_id === parent) : all;
  }),
  "get.compartment_by_id": inCloud(({ cloud, profile, args }) =>
    cloud.compartment(profile, args.text("compartment_id")),
  ),
  "get.current_compartment_id": (args, context) => {
    const cloud = accountsOf(context);
    return cloud.currentCompartmentId(cloud.profile(args.optionalText("profile_name")));
  },
  "set.current_compartment": inCloud(({ cloud, profile, args }) =>
    cloud.setCurrentCompartment(profile, args.text("compartment_id")),
  ),

  "list.db_systems": listing("dbSystems"),
  "get.db_system": inCloud(({ cloud, profile, args }) =>
    cloud.find(profile, args.text("db_system_id"), "dbSystems"),
  ),
  "list.compute_instances": listing("computeInstances"),
  "list.load_balancers": listing("loadBalancers"),

  "list.bastions": inCloud(({ cloud, profile, args }) => {
    const dbSystemId = args.optionalText("valid_for_db_system_id");
    if (!dbSystemId) return cloud.list(profile, args.text("compartment_id"), "bastions");
    const compartment =
      args.optionalText("compartment_id") ||
      cloud.find(profile, dbSystemId, "dbSystems").compartment_id;
    const all = cloud.list(profile, compartment, "bastions");
    return all.filter(({ lifecycle_state }) => lifecycle_state === "ACTIVE");
  }),
  "get.bastion": inCloud(({ cloud, profile, args }) =>
    cloud.find(profile, args.text("bastion_id"), "bastions"),
  ),
  "set.current_bastion": inCloud(({ cloud, profile, args }) =>
    cloud.setCurrentBastion(profile, args.text("bastion_id")),
  ),
  "create.bastion": inCloud(createBastion),
} satisfies Partial<CommandFamily<"vesk">>;

/** Makes a bastion beside the database system that is to be reached through it. */
async function createBastion({
  cloud,
  profile,
  args,
}: CloudCall<"db_system_id" | "await_active_state">) {
  const dbSystem = cloud.find(profile, args.text("db_system_id"), "dbSystems");
  const { compartment_id } = dbSystem;
  const taken = new Set(cloud.list(profile, compartment_id, "bastions").map(({ name }) => name));
  let number = 1;
  while (taken.has(`bastion-${number}`)) number++;
  const id = cloudId("bastion", profile.namespace, randomUUID());
  cloud.add(profile, "bastions", {
    id,
    name: `bastion-${number}`,
    bastion_type: "STANDARD",
    compartment_id,
  });
  while (args.any("await_active_state")) {
    const bastion = cloud.find(profile, id, "bastions");
    if (bastion.lifecycle_state === "ACTIVE") return bastion;
    if (bastion.lifecycle_state !== "CREATING") {
      throw new ServiceError(409, "IncorrectState", "The bastion could not be created.");
    }
    await waitSeconds(0.5);
  }
  return cloud.find(profile, id, "bastions");
}
