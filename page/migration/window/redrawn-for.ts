import { type ComponentType, type MemoExoticComponent, memo } from "react";
import type { MigrationState } from "../state";

/** Draws a part of the window again only when something has changed that it shows. */
export function redrawnFor<Properties extends { state: MigrationState }>(
  shownBy: (state: MigrationState) => readonly unknown[],
  Part: ComponentType<Properties>,
): MemoExoticComponent<ComponentType<Properties>> {
  return memo(Part, (before, after) => {
    const shown = shownBy(before.state);
    return shownBy(after.state).every((value, index) => value === shown[index]);
  });
}
