import type { Database } from "better-sqlite3";
import { defaultText } from "../../../../../protocol/sqlite-defaults";
import type { ColumnName, ColumnRecord, EngineCatalog } from "../engine";

interface ColumnRow {
  name: string;
  type: string;
  notnull: 0 | 1;
  dflt_value: string | null;
  pk: number;
  /** Not 0 for generated columns, stored or not. */
  hidden: number;
}

/** What a SQLite file holds. Kinds of a server that a file lacks have empty lists. */
export class SqliteCatalog implements EngineCatalog {
  constructor(private readonly database: Database) {}

  catalogObjects(type: string): string[] {
    if (type === "Schema") {
      const names = this.names("select name from pragma_database_list");
      // SQLite makes the one for temporary objects also when a table is renamed, or when somebody asks for them.
      const isEmpty = (name: string) =>
        name === "temp" && !this.names("select 1 from sqlite_temp_schema limit 1").length;
      return names.filter((name) => !isEmpty(name));
    }
    if (type === "Collation") return this.names("select name from pragma_collation_list");
    return [];
  }

  schemaObjects(schema: string, type: string): string[] {
    if (!["Table", "View", "Trigger"].includes(type)) return [];
    return this.names(
      `select name from ${this.master(schema)}
       where type = ? and name not like 'sqlite\\_%' escape '\\'
       order by name collate nocase`,
      type.toLowerCase(),
    );
  }

  tableObjects(schema: string, table: string, type: string): string[] {
    const columns = this.columnsOf(schema, table);
    switch (type) {
      case "Column":
        return columns.map(({ name }) => name);
      case "Primary Key":
        return columns
          .filter(({ pk }) => pk > 0)
          .sort((first, second) => first.pk - second.pk)
          .map(({ name }) => name);
      case "Index":
        return this.names("select name from pragma_index_list(?, ?) order by name", table, schema);
      case "Foreign Key":
        return this.names(
          `select 'fk_' || group_concat("from", '_') from pragma_foreign_key_list(?, ?)
           group by id order by id desc`,
          table,
          schema,
        );
      case "Trigger":
        return this.names(
          `select name from ${this.master(schema)}
           where type = 'trigger' and tbl_name = ? collate nocase order by name`,
          table,
        );
      default:
        return [];
    }
  }

  tableObject(schema: string, table: string, type: string, name: string): { name: string } {
    if (type !== "Column") return { name };
    const [column] = this.columns([{ schema, table, column: name }]);
    if (!column) throw new Error(`The table "${table}" has no column "${name}".`);
    return column;
  }

  columns(names: ColumnName[]): ColumnRecord[] {
    const tables = new Map<string, Map<string, ColumnRecord>>();
    return names.flatMap(({ schema, table, column }) => {
      const key = JSON.stringify([schema, table]);
      if (!tables.has(key)) tables.set(key, this.describe(schema, table));
      return tables.get(key)?.get(column.toLowerCase()) ?? [];
    });
  }

  routines(): [] {
    return [];
  }

  libraries(): [] {
    return [];
  }

  private describe(schema: string, table: string): Map<string, ColumnRecord> {
    const columns = this.columnsOf(schema, table);
    const keyLength = columns.filter(({ pk }) => pk > 0).length;
    return new Map(
      columns.map(({ name, type, notnull, dflt_value, pk, hidden }) => {
        // Such a column is the row's own number, which SQLite gives out when it is left empty.
        const isRowNumber = pk === 1 && keyLength === 1 && /^integer$/i.test(type);
        const record: ColumnRecord = {
          name,
          type,
          not_null: notnull,
          is_pk: pk > 0 ? 1 : 0,
          auto_increment: isRowNumber ? 1 : 0,
          default: defaultValue(dflt_value),
          ...(hidden && { is_generated: 1 }),
        };
        return [name.toLowerCase(), record];
      }),
    );
  }

  dualityColumns(): never[] {
    return [];
  }

  dualityView(schema: string, name: string): never {
    throw new Error(`There is no JSON duality view "${schema}"."${name}".`);
  }

  private columnsOf(schema: string, table: string): ColumnRow[] {
    const rows = this.database
      .prepare(
        `select name, type, "notnull", dflt_value, pk, hidden from pragma_table_xinfo(?, ?)
         where hidden <> 1 order by cid`,
      )
      .all(table, schema) as ColumnRow[];
    if (rows.length === 0) throw new Error(`There is no table "${schema}"."${table}".`);
    return rows;
  }

  private names(sql: string, ...values: string[]): string[] {
    return this.database
      .prepare(sql)
      .pluck()
      .all(...values) as string[];
  }

  private master(schema: string): string {
    const known = this.catalogObjects("Schema");
    const name = known.find((name) => name.toLowerCase() === schema.toLowerCase());
    if (!name) {
      // While the user's session is busy, another one answers, which finds what lies in files.
      const advice = "If it is one in memory, try again when no statement runs.";
      throw new Error(`There is no schema "${schema}". ${advice}`);
    }
    return `"${name.replaceAll('"', '""')}".sqlite_master`;
  }
}

/** The default as a value where it is a text, else as it stands. */
function defaultValue(expression: string | null): string | null {
  if (expression === null || /^null$/i.test(expression)) return null;
  return defaultText(expression) ?? expression;
}
