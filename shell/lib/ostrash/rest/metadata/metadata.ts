import { randomBytes } from "node:crypto";
import { readJson, writeJson } from "../../../../../protocol/exact-json";
import { type QueriedRow, queryRows } from "../../sessions/query-rows";
import type { WorkingSession } from "../../sessions/working-session";
import { fullAccess } from "../privileges";
import {
  belongings,
  createStatements,
  kindOf,
  type MetadataTable,
  metadataSchema,
  metadataVersion,
  orderColumn,
  tableName,
} from "./tables";

export type MetadataRow = QueriedRow & { id: string };

/** The only row of the table "config". */
const configId = "config";

/** Reads and changes what a server knows of its REST services. */
export class RestMetadata<Session extends WorkingSession = WorkingSession> {
  /** While a change is made, others belong to it. */
  isChanging = false;

  constructor(readonly session: Session) {}

  async isConfigured(): Promise<boolean> {
    if (this.session.target.dbType !== "Ostra") return false;
    const sql = "SELECT 1 FROM information_schema.SCHEMATA WHERE SCHEMA_NAME = ?";
    return (await queryRows(this.session, sql, [metadataSchema])).length > 0;
  }

  async create(): Promise<void> {
    await queryRows(this.session, `CREATE SCHEMA IF NOT EXISTS \`${metadataSchema}\``);
    for (const statement of createStatements()) await queryRows(this.session, statement);
    await this.insert("role", { id: fullAccess, caption: "Full Access" });
    const config = { version: metadataVersion, enabled: true, metadata_version: 1 };
    await this.insert("config", { id: configId, ...config });
  }

  async config(): Promise<MetadataRow> {
    return this.get("config", configId);
  }

  changeConfig(values: QueriedRow): Promise<void> {
    return this.update("config", configId, values);
  }

  /** In the order in which they were made. */
  async list(table: MetadataTable, where: QueriedRow = {}): Promise<MetadataRow[]> {
    const names = Object.keys(where);
    const filter = names.map((name) => `\`${name}\` = ?`).join(" AND ");
    const sql = `SELECT * FROM ${tableName(table)}${filter && ` WHERE ${filter}`} ORDER BY ${orderColumn}`;
    const rows = await queryRows(this.session, sql, Object.values(where));
    return rows.map((row) => readRow(table, row));
  }

  async find(table: MetadataTable, id: string): Promise<MetadataRow | undefined> {
    return (await this.list(table, { id }))[0];
  }

  async get(table: MetadataTable, id: string): Promise<MetadataRow> {
    const row = await this.find(table, id);
    if (!row) throw new Error(`There is no ${table.replaceAll("_", " ")} with the id "${id}".`);
    return row;
  }

  /** Bytes come as they are read, in base64. */
  async insert(table: MetadataTable, values: QueriedRow): Promise<string> {
    const id = String(values.id ?? newId());
    const row = { id, ...knownValues(table, values) };
    const names = Object.keys(row);
    const places = names.map((name) => (kindOf(table, name) === "bytes" ? "FROM_BASE64(?)" : "?"));
    const columns = names.map((name) => `\`${name}\``);
    const sql = `INSERT INTO ${tableName(table)} (${columns}) VALUES (${places})`;
    await queryRows(this.session, sql, Object.values(row));
    return id;
  }

  /** Fields that are absent stay as they are. */
  async update(table: MetadataTable, id: string, values: QueriedRow): Promise<void> {
    const changed = Object.entries(knownValues(table, values));
    if (changed.length === 0) return;
    const assignments = changed.map(([name]) => `\`${name}\` = ?`);
    const sql = `UPDATE ${tableName(table)} SET ${assignments} WHERE id = ?`;
    await queryRows(this.session, sql, [...changed.map(([, value]) => value), id]);
  }

  /** With all that belongs to it. */
  async delete(table: MetadataTable, id: string): Promise<void> {
    for (const [other, column, owner] of belongings) {
      if (owner !== table) continue;
      const sql = `SELECT id FROM ${tableName(other)} WHERE \`${column}\` = ?`;
      for (const row of await queryRows(this.session, sql, [id])) {
        await this.delete(other, String(row.id));
      }
    }
    await queryRows(this.session, `DELETE FROM ${tableName(table)} WHERE id = ?`, [id]);
  }

  /** All or nothing. Who holds on to what was read before sees by the version that it has changed. */
  async change<Result>(work: () => Promise<Result>): Promise<Result> {
    if (this.isChanging) return work();
    await this.session.call("startTransaction");
    this.isChanging = true;
    try {
      // This comes first: it waits until nobody else makes a change, and lets nobody begin one.
      const raised = `UPDATE ${tableName("config")} SET metadata_version = metadata_version + 1`;
      await queryRows(this.session, raised);
      const result = await work();
      await this.session.call("commit");
      return result;
    } catch (error) {
      await this.session.call("rollback");
      throw error;
    } finally {
      this.isChanging = false;
    }
  }
}

/** 16 random bytes, as all ids of REST services are written. */
export function newId(): string {
  return randomBytes(16).toString("base64");
}

function readRow(table: MetadataTable, { [orderColumn]: _, ...row }: QueriedRow): MetadataRow {
  const entries = Object.entries(row).map(([name, value]) => {
    const isJson = kindOf(table, name) === "json" && typeof value === "string";
    return [name, isJson ? readJson(value) : value];
  });
  return Object.fromEntries(entries);
}

function knownValues(table: MetadataTable, values: QueriedRow): QueriedRow {
  const known = Object.entries(values).flatMap(([name, value]) => {
    const kind = kindOf(table, name);
    if (kind === undefined || value === undefined || name === "id") return [];
    if (value === null) return [[name, null]];
    if (kind === "json") return [[name, typeof value === "string" ? value : writeJson(value)]];
    return [[name, typeof value === "boolean" ? Number(value) : value]];
  });
  return Object.fromEntries(known);
}
