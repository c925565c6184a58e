import { queryRows } from "../sessions/query-rows";
import type { WorkingSession } from "../sessions/working-session";

export interface TableName {
  schema: string;
  table: string;
}

/** A column of a table, or its relation to another one. */
export interface ColumnEntry {
  name: string;
  position: number;
  db_column?: {
    name: string;
    datatype: string;
    not_null: boolean;
    is_primary: boolean;
    is_unique: boolean;
    is_generated: boolean;
  };
  reference_mapping?: ReferenceMapping;
  /** Where two relations would have one name. */
  ref_column_names?: string;
}

/** The order of its members counts: pages compare mappings as texts. */
export interface ReferenceMapping {
  kind: "1:1" | "n:1" | "1:n";
  referenced_schema: string;
  referenced_table: string;
  columns: Array<{ from: string; to: string }>;
}

/** One column of a foreign key. */
export interface KeyColumn {
  key_name: string;
  schema: string;
  table: string;
  column: string;
  referenced_schema: string;
  referenced_table: string;
  referenced_column: string;
}

/** The columns of a table in their order, then the tables that keys lead to, from both ends. */
export async function columnEntries(
  session: WorkingSession,
  { schema, table }: TableName,
): Promise<ColumnEntry[]> {
  const columns = await queryRows(
    session,
    `SELECT COLUMN_NAME AS name, COLUMN_TYPE AS datatype, IS_NULLABLE AS nullable, COLUMN_KEY AS \`key\`, EXTRA AS extra
     FROM information_schema.COLUMNS WHERE TABLE_SCHEMA = ? AND TABLE_NAME = ? ORDER BY ORDINAL_POSITION`,
    [schema, table],
  );
  // A mapping that somebody opens must not seem to be empty.
  if (columns.length === 0) throw new Error(`There is no table ${schema}.${table}.`);
  const keys = await queryRows(
    session,
    `SELECT CONSTRAINT_NAME AS key_name, TABLE_SCHEMA AS \`schema\`, TABLE_NAME AS \`table\`, COLUMN_NAME AS \`column\`,
       REFERENCED_TABLE_SCHEMA AS referenced_schema, REFERENCED_TABLE_NAME AS referenced_table,
       REFERENCED_COLUMN_NAME AS referenced_column
     FROM information_schema.KEY_COLUMN_USAGE
     WHERE REFERENCED_TABLE_NAME IS NOT NULL
       AND (TABLE_SCHEMA = ? AND TABLE_NAME = ? OR REFERENCED_TABLE_SCHEMA = ? AND REFERENCED_TABLE_NAME = ?)
     ORDER BY TABLE_SCHEMA, TABLE_NAME, CONSTRAINT_NAME, ORDINAL_POSITION`,
    [schema, table, schema, table],
  );
  const unique = await queryRows(
    session,
    `SELECT TABLE_SCHEMA AS \`schema\`, TABLE_NAME AS \`table\`, INDEX_NAME AS \`index\`, COLUMN_NAME AS \`column\`
     FROM information_schema.STATISTICS WHERE NON_UNIQUE = 0`,
  );
  const plain = columns.map(({ datatype, extra, key, name, nullable }, index) => ({
    name: String(name),
    position: index + 1,
    db_column: {
      name: String(name),
      datatype: String(datatype),
      not_null: nullable === "NO",
      is_primary: key === "PRI",
      is_unique: key === "UNI",
      is_generated: /auto_increment|generated/i.test(String(extra)),
    },
  }));
  const relations = relationEntries(
    { schema, table },
    keys as unknown as KeyColumn[],
    uniqueColumns(unique as unknown as IndexColumn[]),
  );
  return [
    ...plain,
    ...relations.map((entry, index) => ({ ...entry, position: plain.length + index + 1 })),
  ];
}

type IndexColumn = TableName & { index: string; column: string };

const columnSet = ({ schema, table }: TableName, columns: string[]) =>
  JSON.stringify([schema, table, ...columns.toSorted()]);

/** Sets of columns that no two rows share. */
function uniqueColumns(columns: IndexColumn[]): Set<string> {
  const indexes = grouped(columns, ({ index, schema, table }) => [schema, table, index]);
  return new Set(indexes.map((parts) => columnSet(parts[0], columnsOf(parts))));
}

function relationEntries(
  own: TableName,
  keys: KeyColumn[],
  unique: ReadonlySet<string>,
): Array<Omit<ColumnEntry, "position">> {
  const isOwn = ({ schema, table }: TableName) => schema === own.schema && table === own.table;
  const constraints = grouped(keys, ({ key_name, schema, table }) => [schema, table, key_name]);
  const relations = constraints.flatMap((key) => {
    const [{ referenced_schema, referenced_table, schema, table }] = key;
    const isUnique = unique.has(columnSet(key[0], columnsOf(key)));
    const away: ReferenceMapping = {
      kind: isUnique ? "1:1" : "n:1",
      referenced_schema,
      referenced_table,
      columns: key.map(({ column, referenced_column }) => ({
        from: column,
        to: referenced_column,
      })),
    };
    const towards: ReferenceMapping = {
      kind: isUnique ? "1:1" : "1:n",
      referenced_schema: schema,
      referenced_table: table,
      columns: away.columns.map(({ from, to }) => ({ from: to, to: from })),
    };
    return [
      ...(isOwn(key[0]) ? [{ mapping: away, columns: away.columns.map(({ from }) => from) }] : []),
      ...(isOwn({ schema: referenced_schema, table: referenced_table })
        ? [{ mapping: towards, columns: towards.columns.map(({ to }) => to) }]
        : []),
    ];
  });
  const isShared = ({ referenced_table: table }: ReferenceMapping) =>
    relations.filter(({ mapping }) => mapping.referenced_table === table).length > 1;
  return relations.map(({ columns, mapping }) => ({
    name: mapping.referenced_table,
    reference_mapping: mapping,
    ...(isShared(mapping) && { ref_column_names: columns.join("_") }),
  }));
}

const columnsOf = (parts: Array<{ column: string }>) => parts.map(({ column }) => column);

/** What has the same key, in the order of the first of each. */
function grouped<Item>(items: Item[], keyOf: (item: Item) => string[]): Item[][] {
  const groups = new Map<string, Item[]>();
  for (const item of items) {
    const key = JSON.stringify(keyOf(item));
    groups.set(key, [...(groups.get(key) ?? []), item]);
  }
  return [...groups.values()];
}
