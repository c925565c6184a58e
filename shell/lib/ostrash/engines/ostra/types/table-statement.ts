import { quotedName } from "../../../../../../protocol/quoted-names";
import { describeType, isTextual } from "./column-type";
import type {
  ColumnDefinition,
  DefaultValue,
  ForeignKey,
  KeyDefinition,
  KeyPart,
  TableDefinition,
} from "./definitions";
import { quotedText } from "./quoted-text";

const nowText = (digits: number) => `CURRENT_TIMESTAMP${digits > 0 ? `(${digits})` : ""}`;

function defaultText(value: DefaultValue): string {
  switch (value.kind) {
    case "value":
      return value.value === null ? "NULL" : quotedText(value.value);
    case "bits":
      return `b'${value.value}'`;
    case "now":
      return nowText(value.digits);
    case "expression":
      return `(${value.expression.text})`;
  }
}

/** The default as the catalogue lists it: a bare text, or none. */
export function plainDefault(value?: DefaultValue): string | null {
  if (!value) return null;
  return value.kind === "value"
    ? value.value
    : value.kind === "expression"
      ? value.expression.text
      : defaultText(value);
}

function columnLine(table: TableDefinition, column: ColumnDefinition): string {
  const { type } = column;
  const parts = [quotedName(column.name), describeType(type)];
  if (isTextual(type)) {
    if (type.charset !== table.charset) {
      parts.push(`CHARACTER SET ${type.charset}`);
    }
    if (type.collation !== table.collation || type.charset !== table.charset) {
      parts.push(`COLLATE ${type.collation}`);
    }
  }
  if (column.generated) {
    const { expression, stored } = column.generated;
    parts.push(`GENERATED ALWAYS AS (${expression.text}) ${stored ? "STORED" : "VIRTUAL"}`);
  }
  if (!column.nullable) {
    parts.push("NOT NULL");
  } else if (type.name === "timestamp") {
    parts.push("NULL");
  }
  if (column.autoIncrement) {
    parts.push("AUTO_INCREMENT");
  } else if (column.default) {
    parts.push(`DEFAULT ${defaultText(column.default)}`);
  } else if (column.nullable && !column.generated && !hasNoDefault(type.name)) {
    parts.push("DEFAULT NULL");
  }
  if (column.updatedNow) {
    parts.push(`ON UPDATE ${nowText(type.length ?? 0)}`);
  }
  if (column.comment) {
    parts.push(`COMMENT ${quotedText(column.comment)}`);
  }
  if (column.invisible) {
    parts.push("/*!80023 INVISIBLE */");
  }
  return parts.join(" ");
}

const hasNoDefault = (type: string) =>
  /text|blob|json|geometry|point|polygon|linestring/.test(type);

function partText({ column, expression, length, descending }: KeyPart): string {
  const value = expression ? `(${expression.text})` : quotedName(column!);
  return `${value}${length ? `(${length})` : ""}${descending ? " DESC" : ""}`;
}

function keyLine(key: KeyDefinition): string {
  const kind =
    key.name === "PRIMARY"
      ? "PRIMARY "
      : key.kind !== "BTREE"
        ? `${key.kind} `
        : key.unique
          ? "UNIQUE "
          : "";
  const name = key.name === "PRIMARY" ? "" : ` ${quotedName(key.name)}`;
  const comment = key.comment ? ` COMMENT ${quotedText(key.comment)}` : "";
  const hidden = key.invisible ? " /*!80000 INVISIBLE */" : "";
  return `${kind}KEY${name} (${key.parts.map(partText).join(",")})${comment}${hidden}`;
}

export function foreignKeyLine(key: ForeignKey): string {
  const names = (columns: string[]) => columns.map(quotedName).join(", ");
  const rule = (event: string, action: string) =>
    action === "NO ACTION" ? "" : ` ON ${event} ${action}`;
  return (
    `CONSTRAINT ${quotedName(key.name)} FOREIGN KEY (${names(key.columns)}) ` +
    `REFERENCES ${quotedName(key.table.name)} (${names(key.referencedColumns)})` +
    rule("DELETE", key.onDelete) +
    rule("UPDATE", key.onUpdate)
  );
}

/** The statement that would make the table, as SHOW CREATE TABLE gives it. */
export function tableStatement(table: TableDefinition, nextNumber?: number): string {
  const lines = [
    ...table.columns.map((column) => columnLine(table, column)),
    ...table.keys.map(keyLine),
    ...table.foreignKeys.map(foreignKeyLine),
    ...table.checks.map(
      ({ name, expression, enforced }) =>
        `CONSTRAINT ${quotedName(name)} CHECK (${expression.text})${enforced ? "" : " /*!80016 NOT ENFORCED */"}`,
    ),
  ];
  const options = [
    `ENGINE=${table.engine}`,
    ...(nextNumber !== undefined && nextNumber > 1 ? [`AUTO_INCREMENT=${nextNumber}`] : []),
    `DEFAULT CHARSET=${table.charset}`,
    `COLLATE=${table.collation}`,
    ...table.options,
    ...(table.comment ? [`COMMENT=${quotedText(table.comment)}`] : []),
  ];
  const partitions = table.partitions ? `\n/*!50100 ${table.partitions} */` : "";
  return (
    `CREATE ${table.temporary ? "TEMPORARY " : ""}TABLE ${quotedName(table.name)} (\n  ${lines.join(",\n  ")}\n) ` +
    options.join(" ") +
    partitions
  );
}
