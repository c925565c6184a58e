import type { CSSProperties } from "react";
import { ConnectionTags } from "../tags/connection-tags";
import type { TagDefinitions } from "../tags/tag-definitions";

/** How the names of tags look where they are chosen. */
export function tagStyles(definitions: TagDefinitions): Map<string, CSSProperties> {
  return new Map(
    Object.entries(definitions).map(([name, backgroundColor]) => [
      name,
      { backgroundColor, color: ConnectionTags.foreground(backgroundColor) },
    ]),
  );
}
