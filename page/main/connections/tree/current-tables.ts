import type { ConnectionEntryImpl } from "./connection-entry";

/**
 * Most people open a connection for the tables of one schema. A tree shows them at once when they have
 * been loaded before it.
 */
export async function openCurrentTables(connection: ConnectionEntryImpl): Promise<void> {
  const { currentSchema, schemaEntries } = connection;
  const schema = schemaEntries.find(({ caption }) => caption === currentSchema);
  if (!schema) return;
  for (const { state } of [schema, schema.tables]) state.expanded = state.expandedOnce = true;
  await schema.tables.refresh();
}
