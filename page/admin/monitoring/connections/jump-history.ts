/** The connections that the user went through, by id, and where in them the user is. */
export interface JumpHistory {
  ids: readonly string[];
  at: number;
}

/** What lay ahead is forgotten, as in a browser. */
export function visit({ at, ids }: JumpHistory, from: string, to: string): JumpHistory {
  const visited = ids.slice(0, at + 1);
  for (const id of [from, to]) {
    if (id && id !== visited.at(-1)) visited.push(id);
  }
  return { ids: visited, at: visited.length - 1 };
}

/** One step back (-1) or on (1); nothing when that connection has gone. */
export function step(
  { at, ids }: JumpHistory,
  by: -1 | 1,
  isListed: (id: string) => boolean,
): JumpHistory | undefined {
  const id = ids[at + by];
  return id !== undefined && isListed(id) ? { ids, at: at + by } : undefined;
}
