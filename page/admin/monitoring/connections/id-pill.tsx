import type { ReactNode } from "react";
import { Pill, pill } from "../../../app/admin-pages/page-frame";
import { cellElement, cellIcon, IconButton, IconGlyph } from "../../../controls";
import { type IdKind, textOf } from "./process-list";

/** Ids of threads look like those of connections, and mean something else. */
const markedId = (id: string, kind: IdKind) => (kind === "thread" ? `T ${id}` : id);

/** For the cells of grids. With `canJump` a click on the cell leads to the connection. */
export function idCell(value: unknown, kind: IdKind, canJump = false): HTMLElement | string {
  const id = textOf(value);
  if (!id || !canJump) return id && pill(markedId(id, kind), "informational");
  const jumping = cellElement(
    "idPill",
    pill(markedId(id, kind), "informational"),
    cellIcon(IconGlyph.ArrowCircleRight),
  );
  jumping.dataset.tooltip = "Show Connection";
  for (const part of jumping.children) (part as HTMLElement).dataset.tooltip = "inherit";
  return jumping;
}

export function IdPill(properties: { id: string; kind: IdKind; onJump?(): void }): ReactNode {
  const { id, kind, onJump } = properties;
  if (!id) return undefined;
  return (
    <span className="idPill">
      <Pill text={markedId(id, kind)} tone="informational" />
      {onJump && (
        <IconButton icon={IconGlyph.ArrowCircleRight} tooltip="Show Connection" onClick={onJump} />
      )}
    </span>
  );
}
