import type { BreadcrumbSegment } from "../../../controls";
import type { ConnectionGroupEntry } from "../tree/catalogue-entries";

/** The folder, or the nearest one above it that has not been removed. */
export function stillThere(group?: ConnectionGroupEntry): ConnectionGroupEntry | undefined {
  let shown = group;
  for (let above = group; above?.parent; above = above.parent) {
    if (!above.parent.entries.includes(above)) shown = above.parent;
  }
  return shown?.parent ? shown : undefined;
}

/** The way from the top level. The last folder is the one on view, and leads nowhere. */
export function breadcrumbPath(group?: ConnectionGroupEntry): BreadcrumbSegment[] {
  const path: BreadcrumbSegment[] = [];
  for (let above = group; above; above = above.parent) {
    const { caption, folderPath, parent } = above;
    path.unshift({ id: folderPath.id, caption: parent ? caption : "Home" });
  }
  if (path.length === 0) path.push({ id: 1, caption: "Home" });
  path[path.length - 1].disabled = true;
  return path;
}
