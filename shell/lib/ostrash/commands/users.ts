import { CommandArguments } from "../arguments";
import type { Profile } from "../store/profiles";
import type { CommandFamily } from "./command";
import { checkOwnership } from "./ownership";

/** Profiles with the user's settings and screen state, and the users themselves. */
export const users: CommandFamily<"gui.users"> = {
  create_user: (args, { users }) => {
    users.create(args.text("username"), args.text("password"));
  },
  get_user_id: (args, { users }) => users.idOf(args.text("username")),
  list_users: (_, { users }) => users.list(),

  list_profiles: (args, { profiles }) => profiles.listOf(args.number("user_id")),
  get_profile: (args, { profiles }) => profiles.get(args.number("profile_id")),
  get_default_profile: (args, { profiles }) => profiles.defaultOf(args.number("user_id")),
  set_default_profile: (args, { profiles }) =>
    profiles.setDefault(args.number("user_id"), args.number("profile_id")),
  add_profile: (args, { profiles }) => profiles.add(args.number("user_id"), profileOf(args)),
  update_profile: (args, { profiles, store, userId }) => {
    const id = new CommandArguments(args.record("profile")).number("id");
    checkOwnership({ profile_id: id }, userId, store);
    return profiles.update(id, profileOf(args));
  },
  delete_profile: (args, { profiles }) =>
    profiles.remove(args.number("user_id"), args.number("profile_id")),
  set_current_profile: (args, { useProfile }) => useProfile(args.number("profile_id")),
  get_gui_module_list: () => ["gui.sqlEditor"],
};

function profileOf(args: CommandArguments<"profile">): Partial<Profile> {
  const fields = new CommandArguments(args.record("profile"));
  return {
    name: fields.optionalText("name"),
    description: fields.optionalText("description"),
    options: fields.optionalRecord("options"),
    state: fields.optionalRecord("state"),
  };
}
