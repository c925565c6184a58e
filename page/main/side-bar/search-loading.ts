import type { End } from "../../base";
import type { ConnectionEntryImpl } from "../connections/tree/connection-entry";

/** One loading for all keys of a search. */
const loadings = new WeakMap<ConnectionEntryImpl, Loading>();

interface Loading {
  searches: number;
}

/**
 * Loads the objects of all schemas that nobody has opened yet, the current one first, until the answer is
 * called. The model of the connections tells of each list.
 */
export function loadForSearch(
  connection: ConnectionEntryImpl,
  track: <Result>(work: Promise<Result>) => Promise<Result>,
): End {
  const known = loadings.get(connection);
  const loading = known ?? { searches: 0 };
  loading.searches++;
  if (!known) {
    loadings.set(connection, loading);
    // What has failed, or come since, is asked for by the next search.
    void track(loadSchemas(connection, loading)).finally(() => loadings.delete(connection));
  }
  return () => {
    loading.searches--;
  };
}

async function loadSchemas(
  { currentSchema, schemaEntries }: ConnectionEntryImpl,
  loading: Loading,
): Promise<void> {
  const isCurrent = ({ caption }: { caption: string }) => caption === currentSchema;
  const schemas = [
    ...schemaEntries.filter(isCurrent),
    ...schemaEntries.filter((schema) => !isCurrent(schema)),
  ];
  for (const schema of schemas) {
    const groups = schema.getChildren().filter(({ state }) => !state.initialized || state.failure);
    await Promise.all(groups.map((group) => group.refresh()));
    if (loading.searches === 0) return;
  }
}
