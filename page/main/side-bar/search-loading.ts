import type { End } from "../../base";
import type { ConnectionEntryImpl } from "../connections/tree/connection-entry";

/** One loading for all keys of a search. */
const loadings = new WeakMap<ConnectionEntryImpl, Loading>();

interface Loading {
  done: Promise<void>;
  listeners: Set<() => void>;
}

/** How long lists are collected before somebody looks through them. */
const newsInterval = 150;

/**
 * Loads the objects of all schemas that nobody has opened yet, the current one first. Tells now and then
 * that more is there, until the answer is called.
 */
export function loadForSearch(
  connection: ConnectionEntryImpl,
  onNews: () => void,
  track: <Result>(work: Promise<Result>) => Promise<Result>,
): End {
  const known = loadings.get(connection);
  const loading = known ?? { done: Promise.resolve(), listeners: new Set() };
  loading.listeners.add(onNews);
  if (!known) {
    loadings.set(connection, loading);
    loading.done = track(loadSchemas(connection, loading.listeners));
    // What has failed, or come since, is asked for by the next search.
    void loading.done.finally(() => loadings.delete(connection));
  }
  return () => loading.listeners.delete(onNews);
}

async function loadSchemas(
  connection: ConnectionEntryImpl,
  listeners: ReadonlySet<() => void>,
): Promise<void> {
  const { currentSchema, schemaEntries } = connection;
  const isCurrent = ({ caption }: { caption: string }) => caption === currentSchema;
  const schemas = [
    ...schemaEntries.filter(isCurrent),
    ...schemaEntries.filter((schema) => !isCurrent(schema)),
  ];
  let lastNews = performance.now();
  let hasNews = false;
  const tell = () => {
    lastNews = performance.now();
    hasNews = false;
    for (const listener of listeners) listener();
  };
  for (const schema of schemas) {
    const groups = schema.getChildren().filter(({ state }) => !state.initialized || state.failure);
    if (groups.length === 0) continue;
    await Promise.all(groups.map((group) => group.refresh()));
    hasNews = true;
    if (listeners.size === 0) return;
    if (performance.now() - lastNews > newsInterval) tell();
  }
  // With everything there already, the key itself has shown what is found.
  if (hasNews) tell();
}
