import { writeJson } from "../../../../protocol/exact-json";
import type { StoreDatabase } from "./store";
import { storedRecord } from "./stored-record";

/** A user's settings (`options`) and the state of the screen (`state`). */
export interface Profile {
  id: number;
  user_id: number;
  name: string;
  description: string;
  options: Record<string, unknown>;
  state: Record<string, unknown>;
}

type ProfileRow = Omit<Profile, "options" | "state"> & { options: string; state: string };

export class Profiles {
  constructor(private readonly database: StoreDatabase) {}

  get(id: number): Profile {
    const row = this.database.prepare("select * from profiles where id = ?").get(id);
    if (!row) throw new Error(`There is no profile with the id ${id}.`);
    return asProfile(row as ProfileRow);
  }

  listOf(userId: number): { id: number; name: string }[] {
    return this.database
      .prepare("select id, name from profiles where user_id = ? order by id")
      .all(userId) as { id: number; name: string }[];
  }

  add(userId: number, profile: Partial<Profile>): number {
    const { lastInsertRowid } = this.database
      .prepare(
        `insert into profiles (user_id, name, description, options, state)
         values (?, ?, ?, ?, ?)`,
      )
      .run(
        userId,
        profile.name || "Profile",
        profile.description ?? "",
        writeJson(profile.options ?? {}),
        writeJson(profile.state ?? {}),
      );
    return Number(lastInsertRowid);
  }

  /** Stores the given fields; those left out stay as they are. */
  update(id: number, profile: Partial<Profile>): Profile {
    const merged = { ...this.get(id), ...withoutAbsent(profile) };
    this.database
      .prepare("update profiles set name = ?, description = ?, options = ?, state = ? where id = ?")
      .run(merged.name, merged.description, writeJson(merged.options), writeJson(merged.state), id);
    return this.get(id);
  }

  remove(userId: number, id: number): void {
    this.get(id);
    if (this.defaultOf(userId).id === id) throw new Error("The default profile cannot be deleted.");
    const remove = this.database.transaction(() => {
      // Folders refuse to go before their children, so take the deepest first.
      this.database.prepare("delete from connections where profile_id = ?").run(id);
      const leaves = this.database.prepare(
        `delete from folders where profile_id = ?
         and id not in (select parent_id from folders where parent_id is not null)`,
      );
      while (leaves.run(id).changes > 0);
      this.database.prepare("delete from profiles where id = ? and user_id = ?").run(id, userId);
    });
    remove();
  }

  defaultOf(userId: number): Profile {
    const user = this.database
      .prepare("select default_profile_id as id from users where id = ?")
      .get(userId) as { id: number } | undefined;
    if (!user) throw new Error(`There is no user with the id ${userId}.`);
    return this.get(user.id);
  }

  setDefault(userId: number, id: number): void {
    if (this.get(id).user_id !== userId) throw new Error("The profile belongs to another user.");
    this.database.prepare("update users set default_profile_id = ? where id = ?").run(id, userId);
  }
}

function asProfile(row: ProfileRow): Profile {
  const read = (field: "options" | "state") =>
    storedRecord(row[field], `${field} of the profile "${row.name}"`);
  return { ...row, options: read("options"), state: read("state") };
}

function withoutAbsent<Fields extends object>(fields: Fields): Partial<Fields> {
  const present = Object.entries(fields).filter(([, value]) => value !== undefined);
  return Object.fromEntries(present) as Partial<Fields>;
}
