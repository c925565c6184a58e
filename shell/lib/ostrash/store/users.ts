/*
 * Keeps the backend's accounts in the users table and checks sign-ins against them. Lookups by
 * name go through find, whose result decides whether idOf, authenticate and create throw. New
 * passwords are stored as hashOf returns them, and matches later repeats the same derivation with
 * the stored salt.
 */
import { randomBytes, scryptSync, timingSafeEqual } from "node:crypto";
import type { StoreDatabase } from "./store";

/** The user of a backend that runs for the person at the machine only. */
export const localUserName = "LocalAdministrator";

interface UserRow {
  id: number;
  name: string;
  password_hash: string | null;
}

export class Users {
  constructor(private readonly database: StoreDatabase) {}

  idOf(name: string): number {
    const user = this.find(name);
    if (!user) throw new Error(`There is no user "${name}".`);
    return user.id;
  }

  list(): { id: number; name: string }[] {
    return this.database.prepare("select id, name from users order by id").all() as UserRow[];
  }

  /** The user's id. The local user has no password, so only local-user mode lets it in. */
  authenticate(name: string, password: string, localUserMode: boolean): number {
    const user = this.find(name);
    const accepted =
      name === localUserName
        ? localUserMode && password === ""
        : matches(password, user?.password_hash ?? unusableHash);
    // An unknown name and a wrong password give the same message, so the caller can't tell them
    // apart.
    if (!user || !accepted) throw new Error("User could not be authenticated. Incorrect login.");
    return user.id;
  }

  create(name: string, password: string): number {
    if (!name || !password) throw new Error("A user needs a name and a password.");
    if (this.find(name)) throw new Error(`The user "${name}" exists already.`);
    // User and profile refer to each other: the user goes in first without a default profile, the
    // profile takes its id, and the update closes the circle. In one transaction, a failing step
    // leaves neither behind.
    const create = this.database.transaction(() => {
      const user = this.database
        .prepare("insert into users (name, password_hash) values (?, ?)")
        .run(name, hashOf(password));
      const profile = this.database
        .prepare(
          `insert into profiles (user_id, name, description, options, state)
           values (?, 'Default', 'Default Profile', '{}', '{}')`,
        )
        .run(user.lastInsertRowid);
      this.database
        .prepare("update users set default_profile_id = ? where id = ?")
        .run(profile.lastInsertRowid, user.lastInsertRowid);
      return Number(user.lastInsertRowid);
    });
    return create();
  }

  private find(name: string): UserRow | undefined {
    return this.database.prepare("select * from users where name = ?").get(name) as UserRow;
  }
}

/**
 * Base64 has no colon, so the colon can part salt and key: 16 and 32 bytes give 24 + 1 + 44 = 69
 * characters.
 */
function hashOf(password: string, salt = randomBytes(16)): string {
  return `${salt.toString("base64")}:${scryptSync(password, salt, 32).toString("base64")}`;
}

/** Compared for unknown names too, so that the time taken does not tell which names exist. */
const unusableHash = `${"A".repeat(22)}==:`;

function matches(password: string, hash: string): boolean {
  const [salt, expected] = hash.split(":").map((part) => Buffer.from(part, "base64"));
  const actual = scryptSync(password, salt, 32);
  // timingSafeEqual throws on buffers of unequal length, so the lengths are compared first.
  return actual.length === expected.length && timingSafeEqual(actual, expected);
}
