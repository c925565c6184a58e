import { credentialUrl, takeSecrets } from "../../../../protocol/connection-secrets";
import { readJson, writeJson } from "../../../../protocol/exact-json";
import type { Credentials } from "./credentials";
import type { StoreDatabase } from "./store";
import { storedRecord } from "./stored-record";

/** What the page sends of a connection, keys as on the wire. */
export interface ConnectionFields {
  db_type: string;
  caption: string;
  description: string;
  options: Record<string, unknown>;
  settings: Record<string, unknown>;
  tags: string[] | null;
}

export interface StoredConnection extends ConnectionFields {
  id: number;
  type: "connection";
  folder_path: string;
  folder_path_id: number;
  /** Its place in the folder. */
  index: number;
}

type ConnectionRow = Record<keyof ConnectionFields | "id" | "folder_id" | "position", unknown>;

/** Options by names that users have typed. Nobody but them knows which are secret. */
const extra = "extra-options";

/** The connections of each profile. */
export class Connections {
  constructor(
    private readonly database: StoreDatabase,
    private readonly credentials: Credentials,
    private readonly pathOf: (folderId: number) => string,
  ) {}

  get(id: number): StoredConnection {
    const row = this.database.prepare("select * from connections where id = ?").get(id);
    if (!row) throw new Error(`There is no connection with the id ${id}.`);
    return this.record(row as ConnectionRow);
  }

  listIn(profileId: number, folderId?: number): StoredConnection[] {
    const rows = this.database
      .prepare(
        `select * from connections where profile_id = ? and (? is null or folder_id = ?)
         order by folder_id, position, id`,
      )
      .all(profileId, folderId ?? null, folderId ?? null);
    return rows.map((row) => this.record(row as ConnectionRow));
  }

  add(profileId: number, folderId: number, added: ConnectionFields): number {
    const connection = this.withoutSecrets(added, this.userOf(profileId));
    const { lastInsertRowid } = this.database
      .prepare(
        `insert into connections
           (profile_id, folder_id, db_type, caption, description, options, settings, tags, position)
         values (?, ?, ?, ?, ?, ?, ?, ?,
           (select coalesce(max(position), 0) + 1 from connections where folder_id = ?))`,
      )
      .run(profileId, folderId, ...columnsOf(connection), folderId);
    return Number(lastInsertRowid);
  }

  /** Stores the fields, and moves the connection when a folder is given. */
  update(id: number, changed: ConnectionFields, folderId?: number): void {
    const former = this.get(id);
    const userId = this.userOfConnection(id);
    const connection = this.withoutSecrets(changed, userId);
    const update = this.database.transaction(() => {
      this.database
        .prepare(
          `update connections set
             db_type = ?, caption = ?, description = ?, options = ?, settings = ?, tags = ?
           where id = ?`,
        )
        .run(...columnsOf(connection), id);
      if (folderId !== undefined) this.move(id, folderId);
    });
    update();
    this.forgetUnusedPassword(userId, former);
  }

  /** To the end of the folder, or before one of its other connections. */
  move(id: number, folderId: number, beforeId?: number): void {
    const moved = this.get(id);
    if (moved.folder_path_id === folderId && beforeId === undefined) return;
    const place = this.database.transaction(() => {
      const others = this.database
        .prepare("select id from connections where folder_id = ? and id <> ? order by position, id")
        .pluck()
        .all(folderId, id) as number[];
      const index = beforeId === undefined ? others.length : others.indexOf(beforeId);
      if (index < 0) throw new Error(`The folder has no connection with the id ${beforeId}.`);
      others.splice(index, 0, id);
      const put = this.database.prepare(
        "update connections set folder_id = ?, position = ? where id = ?",
      );
      others.forEach((other, position) => {
        put.run(folderId, position + 1, other);
      });
    });
    place();
  }

  remove(id: number): void {
    const removed = this.get(id);
    const userId = this.userOfConnection(id);
    this.database.prepare("delete from connections where id = ?").run(id);
    this.forgetUnusedPassword(userId, removed);
  }

  private withoutSecrets(connection: ConnectionFields, userId: number): ConnectionFields {
    const { [extra]: further, ...own } = connection.options;
    const { clean, secrets } = takeSecrets(own);
    this.credentials.keep(userId, credentialUrl(clean), secrets);
    if (further === undefined) return { ...connection, options: clean };
    const isSecret = takeSecrets(Object(further)).secrets.size > 0;
    const stored = isSecret
      ? { $encrypted: this.credentials.encrypt(extra, writeJson(further)).toString("base64") }
      : further;
    return { ...connection, options: { ...clean, [extra]: stored } };
  }

  /** With the further options as the user has typed them. */
  private withFurther(options: ConnectionFields["options"]): ConnectionFields["options"] {
    const { $encrypted } = Object(options[extra]);
    if (typeof $encrypted !== "string") return options;
    const text = this.credentials.decrypt(extra, Buffer.from($encrypted, "base64"));
    return { ...options, [extra]: text === undefined ? {} : readJson(text) };
  }

  /** A stored password goes with the last connection that uses it. */
  private forgetUnusedPassword(userId: number, { options }: ConnectionFields): void {
    const url = credentialUrl(options);
    const others = this.database
      .prepare(
        `select connections.options from connections join profiles on profiles.id = profile_id
         where user_id = ?`,
      )
      .pluck()
      .all(userId) as string[];
    const isUsed = others.some(
      (other) => credentialUrl(storedRecord(other, "options of a connection")) === url,
    );
    if (!isUsed) this.credentials.forget(userId, url);
  }

  private userOf(profileId: number): number {
    const select = this.database.prepare("select user_id from profiles where id = ?").pluck();
    return Number(select.get(profileId));
  }

  private userOfConnection(id: number): number {
    const select = this.database.prepare("select profile_id from connections where id = ?").pluck();
    return this.userOf(Number(select.get(id)));
  }

  private record(row: ConnectionRow): StoredConnection {
    const folderId = Number(row.folder_id);
    const read = (field: "options" | "settings" | "tags") =>
      storedRecord(row[field], `${field} of the connection "${row.caption}"`);
    return {
      id: Number(row.id),
      type: "connection",
      db_type: String(row.db_type),
      caption: String(row.caption),
      description: String(row.description),
      options: this.withFurther(read("options")),
      settings: read("settings"),
      tags: row.tags === null ? null : Object.values(read("tags")).map(String),
      folder_path: this.pathOf(folderId),
      folder_path_id: folderId,
      index: Number(row.position),
    };
  }
}

function columnsOf(connection: ConnectionFields): unknown[] {
  const { db_type, caption, description, options, settings, tags } = connection;
  const stored = [writeJson(options), writeJson(settings)];
  return [db_type, caption, description, ...stored, tags && writeJson(tags)];
}
