import type { DragEvent } from "react";
import { DragEventType } from "../../../base";

/**
 * Shows that files can be dropped on an element. The host takes them itself, and tells of database
 * files with "dbFileDropped".
 */
export function showFileDrag(type: DragEventType, event: DragEvent): void {
  const { currentTarget, dataTransfer, relatedTarget } = event;
  const hasFiles = dataTransfer.types.includes("Files");
  if (type === DragEventType.Over) {
    event.preventDefault();
    dataTransfer.dropEffect = hasFiles ? "link" : "move";
  } else if (type === DragEventType.Enter && hasFiles) {
    event.preventDefault();
    dataTransfer.effectAllowed = "linkMove";
    currentTarget.classList.add("dropTarget");
  } else if (type === DragEventType.Drop || !currentTarget.contains(relatedTarget as Node)) {
    event.preventDefault();
    currentTarget.classList.remove("dropTarget");
  }
}
