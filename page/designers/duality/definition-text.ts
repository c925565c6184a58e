import { buildQualifiedIdentifier, quoteIdentifier, textLiteral } from "../../base";
import type { JdvObjectField, JdvObjectOptions } from "../../messaging/shell/duality-views";
import {
  isNestedObject,
  type JdvEditorValue,
  type JdvTreeItem,
  JdvTreeItemType,
  referencedTable,
  type TableName,
  tableOf,
} from "./records";
import { operationFlags, rootObject } from "./row-actions";

/** The statement that creates or replaces the view of a design, which is taken as it is. */
export function buildDataMappingViewSql(value: JdvEditorValue): string {
  const { name, schema } = value.jdvViewInfo;
  const root = tableOf(value);
  const writer = new ObjectWriter(new TableUses(value), value.sqlMode);
  return [
    `CREATE OR REPLACE JSON RELATIONAL DUALITY VIEW ${buildQualifiedIdentifier(schema, name)} AS`,
    "SELECT",
    "JSON_DUALITY_OBJECT(",
    ...operationsTag(rootObject(value)?.options),
    writer.body(value.currentTreeItems, written(root), ""),
    ")",
    `FROM ${written(root)};`,
  ].join("\n");
}

const written = ({ schema, table }: TableName) => buildQualifiedIdentifier(schema, table);

/** One line, or none. */
function operationsTag(options: JdvObjectOptions = {}, indent = ""): string[] {
  const allowed = Object.entries(operationFlags).flatMap(([operation, flag]) =>
    options[flag] ? [operation] : [],
  );
  return allowed.length > 0 ? [`${indent}WITH(${allowed.join(", ")})`] : [];
}

class ObjectWriter {
  constructor(
    private readonly uses: TableUses,
    private readonly sqlMode?: string,
  ) {}

  /** The members of a list, which may be none. */
  body(rows: readonly JdvTreeItem[], parent: string, indent: string): string {
    return rows
      .filter(({ field, type }) => type === JdvTreeItemType.Field && field.selected)
      .map((row) => this.member(row, parent, `${indent}  `))
      .join(",\n");
  }

  private member(row: JdvTreeItem, parent: string, indent: string): string {
    const key = `${indent}${textLiteral(row.field.jsonKeyname, this.sqlMode)}\t: `;
    return isNestedObject(row)
      ? this.nestedObject(row, key, parent, indent)
      : key + quoteIdentifier(row.field.dbName);
  }

  private nestedObject(row: JdvTreeItem, key: string, parent: string, indent: string): string {
    const { field } = row;
    const reference = field.objectReference!;
    const table = written(referencedTable(reference)!);
    field.aliasName = this.uses.aliasFor(referencedTable(reference)!);
    const alias = field.aliasName && quoteIdentifier(field.aliasName);
    const name = alias ?? table;
    const isArray = reference.kind === "1:n";
    const inner = `${indent}${isArray ? "    " : "  "}`;
    const link = [
      `${parent}.${quoteIdentifier(reference.baseColumn)}`,
      `${name}.${quoteIdentifier(reference.referencedColumn)}`,
    ];
    return [
      `${key}(`,
      isArray
        ? `${indent}  SELECT JSON_ARRAYAGG(\n${inner}JSON_DUALITY_OBJECT(`
        : `${indent}  SELECT JSON_DUALITY_OBJECT(`,
      ...operationsTag(field.options, inner),
      this.body(row.children ?? [], name, inner),
      ...(isArray ? [`${inner}) ABSENT ON NULL`] : []),
      `${indent}  )`,
      `${indent}  FROM ${table}${alias ? ` AS ${alias}` : ""}`,
      `${indent}  WHERE ${link.join(" = ")}`,
      `${indent})`,
    ].join("\n");
  }
}

/** Gives each further use of a table a name of its own. */
class TableUses {
  private readonly counts = new Map<string, number>();
  /** Letter case makes no difference between aliases. */
  private readonly taken = new Set<string>();

  constructor(value: JdvEditorValue) {
    const root = tableOf(value);
    this.counts.set(written(root), 1);
    this.taken.add(root.table.toLowerCase());
    const visit = (rows: readonly JdvTreeItem[]) => {
      for (const row of rows) {
        if (!isChosenObject(row)) continue;
        this.taken.add(row.field.objectReference!.referencedTable.toLowerCase());
        visit(row.children ?? []);
      }
    };
    visit(value.currentTreeItems);
  }

  aliasFor(table: TableName): JdvObjectField["aliasName"] {
    const key = written(table);
    let count = (this.counts.get(key) ?? 0) + 1;
    const nameOf = () => `${table.table}${count}`;
    while (count > 1 && this.taken.has(nameOf().toLowerCase())) count++;
    this.counts.set(key, count);
    if (count === 1) return undefined;
    this.taken.add(nameOf().toLowerCase());
    return nameOf();
  }
}

const isChosenObject = (row: JdvTreeItem) => isNestedObject(row) && row.field.selected;
