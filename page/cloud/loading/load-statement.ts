import { defaultDescription, type LoadingItem, type LoadingTask } from "./task";

/** The call that loads a task's items on the server, with its parameters. */
export function loadStatement(
  schema: string,
  task: LoadingTask,
  hasLanguages = false,
): { sql: string; parameters: string[] } {
  const { description, format, items, language, tableName } = task;
  const options = [
    ["'schema_name', ?", schema],
    ["'description', ?", description || defaultDescription(task)],
    hasLanguages && ["'language', ?", language],
    tableName && ["'task_name', ?", `Loading ${tableName}`],
    tableName && ["'table_name', ?", tableName],
    format && ["'formats', JSON_ARRAY(?)", format],
  ].filter((option) => typeof option === "object");
  const uris = items.map(() => "JSON_OBJECT('uri', ?)");
  return {
    sql: loadCall(
      options.map(([fragment]) => fragment),
      uris,
    ),
    parameters: [...options.map(([, value]) => value), ...items.map(addressOf)],
  };
}

export function loadCall(options: readonly string[], uris: readonly string[]): string {
  const members = [...options, `'uris', JSON_ARRAY(${uris.join(", ")})`];
  return `CALL sys.vector_store_load(NULL, JSON_OBJECT(${members.join(", ")}))`;
}

/** The server wants to know the namespace behind the bucket. Who types an address may name it. */
function addressOf({ namespace, uri }: LoadingItem): string {
  const [, bucket, rest] = /^(\w+:\/\/[^/]*)(.*)$/s.exec(uri) ?? ["", uri, ""];
  return bucket.includes("@") || !namespace ? uri : `${bucket}@${namespace}${rest}`;
}
