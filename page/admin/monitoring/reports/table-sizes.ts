import { type HierarchyRectangularNode, hierarchy, treemap } from "d3-hierarchy";
import { queryRecords } from "../../../messaging/shell/query-records";
import { toNumber } from "../values";
import type { Backend } from "./reading";

export interface TableSize {
  schema: string;
  table: string;
  dataBytes: number;
  indexBytes: number;
  totalBytes: number;
  /** An estimate of the server, if it has one. */
  rows?: number;
  engine?: string;
}

export interface SchemaSize extends Pick<TableSize, "dataBytes" | "indexBytes" | "totalBytes"> {
  schema: string;
  tables: TableSize[];
}

const systemSchemas = [
  "information_schema",
  "ostra",
  "ostra_korbe_cluster_metadata",
  "ostra_rest_service_metadata",
  "performance_schema",
  "sys",
];

const query =
  "select table_schema as `schema`, table_name as `table`, coalesce(data_length, 0) as data_bytes, " +
  "coalesce(index_length, 0) as index_bytes, table_rows as row_estimate, engine as `engine` " +
  "from information_schema.tables where table_type = 'BASE TABLE' " +
  `and table_schema not in (${systemSchemas.map((name) => `'${name}'`).join(", ")}) ` +
  "order by table_schema, coalesce(data_length, 0) + coalesce(index_length, 0) desc, table_name";

export async function readTableSizes(backend: Backend): Promise<SchemaSize[]> {
  const rows = await queryRecords<Record<string, unknown>>(backend, query);
  return bySchema(
    rows.map((row) => {
      const dataBytes = toNumber(row.data_bytes);
      const indexBytes = toNumber(row.index_bytes);
      return {
        schema: String(row.schema ?? ""),
        table: String(row.table ?? ""),
        dataBytes,
        indexBytes,
        totalBytes: dataBytes + indexBytes,
        rows: row.row_estimate === null ? undefined : toNumber(row.row_estimate),
        engine: row.engine ? String(row.engine) : undefined,
      };
    }),
  );
}

const names = new Intl.Collator();

/** The largest schema first. */
function bySchema(tables: readonly TableSize[]): SchemaSize[] {
  const schemas = new Map<string, SchemaSize>();
  for (const table of tables) {
    const { schema } = table;
    const known = schemas.get(schema) ?? {
      schema,
      dataBytes: 0,
      indexBytes: 0,
      totalBytes: 0,
      tables: [],
    };
    known.dataBytes += table.dataBytes;
    known.indexBytes += table.indexBytes;
    known.totalBytes += table.totalBytes;
    known.tables.push(table);
    schemas.set(schema, known);
  }
  return [...schemas.values()].sort(
    (a, b) => b.totalBytes - a.totalBytes || names.compare(a.schema, b.schema),
  );
}

interface Leaf {
  name: string;
  schema?: SchemaSize;
  table?: TableSize;
  children?: Leaf[];
}

/** A place in the map: the whole, a schema in it, or a table in that. */
export type Tile = HierarchyRectangularNode<Leaf>;

/** Depends on schemas and size alone: keep it until one of them changes. */
export function layOut(schemas: readonly SchemaSize[], width: number, height: number): Tile {
  const children = schemas.map((schema) => ({
    name: schema.schema,
    schema,
    children: schema.tables.map((table) => ({ name: table.table, table })),
  }));
  const root = hierarchy<Leaf>({ name: "tableSizes", children })
    // Empty tables have a place, too.
    .sum(({ table }) => (table ? Math.max(1, table.totalBytes) : 0))
    .sort((a, b) => (b.value ?? 0) - (a.value ?? 0) || names.compare(a.data.name, b.data.name));
  return (
    treemap<Leaf>()
      .size([width, height])
      .paddingOuter(8)
      // Schemas have their name there.
      .paddingTop(({ depth }) => (depth === 1 ? 20 : 0))
      .paddingInner(2)
      .round(true)(root)
  );
}
