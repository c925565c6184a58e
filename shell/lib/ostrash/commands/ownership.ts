import type { StoreDatabase } from "../store/store";

const isForeign = (table: string) =>
  `select exists (select 1 from ${table} join profiles on profiles.id = profile_id
   where ${table}.id = $id and user_id <> $user)`;

/** Whether the signed-in user has no business with a thing. One that is gone or shared passes. */
const refusals = {
  user: "select $id <> $user",
  profile: "select not exists (select 1 from profiles where id = $id and user_id = $user)",
  connection: isForeign("connections"),
  folder: isForeign("folders"),
};

const things: Record<string, keyof typeof refusals> = {
  user_id: "user",
  profile_id: "profile",
  connection: "connection",
  connection_id: "connection",
  db_connection_id: "connection",
  before_connection_id: "connection",
  folder_id: "folder",
  folder_path_id: "folder",
  parent_folder_id: "folder",
  new_parent_folder_id: "folder",
};

/** Answers as if other users' things did not exist. */
export function checkOwnership(
  args: Record<string, unknown>,
  user: number,
  store: StoreDatabase,
): void {
  for (const [name, thing] of Object.entries(things)) {
    const id = args[name];
    if (typeof id !== "number") continue;
    const refused = store.prepare(refusals[thing]).pluck().get({ id, user });
    if (refused) throw new Error(`There is no ${thing} with the id ${id}.`);
  }
}
