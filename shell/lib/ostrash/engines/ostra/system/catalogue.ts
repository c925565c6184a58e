import type { ColumnName, ColumnRecord, DualityViewRecord, EngineCatalog } from "../../engine";
import { serverError } from "../errors";
import type { Account } from "../session/accounts";
import type { ServerSession } from "../session/server-session";
import { characterSets } from "../types/character-sets";
import { describeType } from "../types/column-type";
import type { KeyDefinition, ObjectKind, TableDefinition } from "../types/definitions";
import { isSystemSchema, sameName, systemSchemas } from "../types/names";
import { plainDefault } from "../types/table-statement";
import { systemSchemaTables } from ".";
import { dualityColumns, dualityView } from "./duality-views";
import { schemaView, visibleTable } from "./schema-objects";
import { pluginRows, tableEngines } from "./server-parts";
import { systemRoutines } from "./system-routines";

const kinds: Record<string, ObjectKind> = {
  Table: "table",
  View: "view",
  Trigger: "trigger",
  Event: "event",
  Library: "library",
};

/** Names and descriptions of what the server holds, straight from its definitions. */
export class Catalogue implements EngineCatalog {
  constructor(private readonly session: ServerSession) {}

  private get schemas() {
    return this.session.connection.schemas;
  }

  private get rights() {
    return this.session.rights;
  }

  catalogObjects(type: string): string[] {
    this.rights.renew();
    const sets = () => Object.entries(characterSets).filter(([name]) => name !== "utf8");
    const lists: Record<string, () => string[]> = {
      Schema: () => {
        const visible = this.schemas.all().filter(({ name }) => this.rights.seesSchema(name));
        return [...systemSchemas, ...visible.map(({ name }) => name)].sort();
      },
      // Statements keep values of their own there, too.
      "User Variable": () =>
        [...this.session.variables.user.keys()].filter((name) => !name.startsWith("~")).sort(),
      User: () => this.accounts().map(({ user, host }) => `${user}@${host}`),
      "Character Set": () => sets().map(([name]) => name),
      Collation: () => sets().flatMap(([, set]) => set!.collations),
      Engine: () => tableEngines,
      Plugin: () => pluginRows.map((row) => String(row.PLUGIN_NAME)),
    };
    return lists[type]?.() ?? [];
  }

  private accounts(): Account[] {
    return this.session.parts.accounts.list().filter((one) => this.rights.seesAccount(one));
  }

  schemaObjects(schema: string, type: string, routineType?: string): string[] {
    if (isSystemSchema(schema)) return this.systemObjects(schema.toLowerCase(), type, routineType);
    this.rights.renew();
    const file = schemaView(this.session, schema);
    if (type === "Jdv") {
      return file.objects("view").flatMap(({ duality, name }) => (duality ? [name] : []));
    }
    if (type === "Routine") {
      const wanted = (["function", "procedure"] as const).filter(
        (kind) => !routineType || kind === routineType.toLowerCase(),
      );
      return wanted.flatMap((kind) => file.names(kind)).sort();
    }
    return kinds[type] ? file.names(kinds[type]) : [];
  }

  private systemObjects(schema: string, type: string, routineType?: string): string[] {
    if (type === "Routine" && schema === "sys" && routineType?.toLowerCase() !== "procedure") {
      return systemRoutines.map(({ name }) => name);
    }
    const areViews = ["sys", "ostra_tasks", "information_schema"].includes(schema);
    return type === (areViews ? "View" : "Table")
      ? Object.keys(systemSchemaTables()[schema]).sort()
      : [];
  }

  tableObjects(schema: string, table: string, type: string): string[] {
    const { columns, keys, foreignKeys, name } = this.table(schema, table);
    const lists: Record<string, () => string[]> = {
      Column: () => columns.map((column) => column.name),
      Index: () => keys.map((key) => key.name),
      "Primary Key": () => primaryColumns(keys),
      "Foreign Key": () => foreignKeys.map((key) => key.name),
      Trigger: () =>
        isSystemSchema(schema)
          ? []
          : schemaView(this.session, schema)
              .objects("trigger")
              .filter((trigger) => sameName(trigger.table, name))
              .map((trigger) => trigger.name),
    };
    return lists[type]?.() ?? [];
  }

  tableObject(schema: string, table: string, type: string, name: string): { name: string } {
    const definition = this.table(schema, table);
    if (type === "Column") return this.column(definition, name);
    const key = definition.keys.find((one) => sameName(one.name, name));
    if (type === "Index" && key) {
      return {
        name: key.name,
        unique: Number(key.unique),
        columns: key.parts.map((part) => part.column),
      } as { name: string };
    }
    const foreignKey = definition.foreignKeys.find((one) => sameName(one.name, name));
    if (type === "Foreign Key" && foreignKey) {
      const { columns, table: target, referencedColumns } = foreignKey;
      return {
        name: foreignKey.name,
        columns,
        table: target.name,
        referenced_columns: referencedColumns,
      } as { name: string };
    }
    return { name };
  }

  columns(names: ColumnName[]): ColumnRecord[] {
    const tables = new Map<string, TableParts>();
    return names.map(({ schema, table, column }) => {
      const key = `${schema}.${table}`;
      const definition = tables.get(key) ?? this.table(schema, table);
      tables.set(key, definition);
      return this.column(definition, column);
    });
  }

  private column({ columns, keys }: TableParts, name: string): ColumnRecord {
    // Mostly the name comes from here. Comparing letters takes its time where there are many columns.
    const column =
      columns.find((one) => one.name === name) ?? columns.find((one) => sameName(one.name, name));
    if (!column) throw serverError("unknownColumn", name, "field list");
    return {
      name: column.name,
      type: describeType(column.type),
      not_null: column.nullable ? 0 : 1,
      is_pk: primaryColumns(keys).includes(column.name) ? 1 : 0,
      auto_increment: column.autoIncrement ? 1 : 0,
      default: plainDefault(column.default),
      ...(column.generated && { is_generated: 1 }),
    };
  }

  private table(schema: string, name: string): TableParts {
    this.rights.renew();
    const { found, columns } = visibleTable(this.session, { schema, name });
    if (found.kind === "table") return { ...found.definition, columns };
    return { name: found.definition.name, columns, keys: [], foreignKeys: [] };
  }

  routines(schema: string): ReturnType<EngineCatalog["routines"]> {
    if (isSystemSchema(schema)) {
      const own = schema.toLowerCase() === "sys" ? systemRoutines : [];
      return own.map(({ name, type, language }) => ({ name, type, language }));
    }
    this.rights.renew();
    const file = schemaView(this.session, schema);
    return [...file.objects("function"), ...file.objects("procedure")].map(
      ({ name, type, language }) => ({
        name,
        type,
        language,
      }),
    );
  }

  libraries(schema: string): { name: string; language: string }[] {
    return isSystemSchema(schema)
      ? []
      : schemaView(this.session, schema)
          .objects("library")
          .map(({ name, language }) => ({ name, language }));
  }

  dualityColumns(schema: string, table: string): object[] {
    this.rights.renew();
    return dualityColumns(this.session, schema, table);
  }

  dualityView(schema: string, name: string): DualityViewRecord {
    this.rights.renew();
    return dualityView(this.session, schema, name);
  }
}

type TableParts = Pick<TableDefinition, "name" | "columns" | "keys" | "foreignKeys">;

function primaryColumns(keys: KeyDefinition[]): string[] {
  const primary = keys.find((key) => key.name === "PRIMARY");
  return primary?.parts.flatMap((part) => part.column ?? []) ?? [];
}
