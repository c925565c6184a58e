/*
 * Builds the list of steps for a tour of the home screen, as plain data: the caller supplies a ref
 * for each element and gets back four steps with fixed ids, texts and placements. Nothing is
 * looked up or filtered here.
 */
import type { RefObject } from "react";
import { ComponentPlacement } from "../../../base";
import type { ExplainerStep } from "../../../controls";

/**
 * A ref and not the element itself, so a step can be built before its element is drawn; `current`
 * is null as long as there is none.
 */
type Target = RefObject<Element | null>;

export interface HomeTourTargets {
  newConnection: Target;
  connectionTile: Target;
  workspaceSwitcher: Target;
  newFolder: Target;
}

/** What the guided tour of the home screen explains. */
export function homeTourSteps(targets: HomeTourTargets): ExplainerStep[] {
  return [
    {
      id: "new-connection",
      target: targets.newConnection,
      title: "Add a database connection",
      content: "Start here to add a new Ostra connection to your home screen.",
      placement: ComponentPlacement.BottomLeft,
    },
    {
      id: "connection-tile",
      target: targets.connectionTile,
      title: "Open a connection",
      content: "Select a connection tile to manage that database or execute SQL.",
      placement: ComponentPlacement.BottomLeft,
    },
    {
      id: "workspace-switcher",
      target: targets.workspaceSwitcher,
      title: "Switch workspaces",
      content: "Use the titlebar switcher to change connections or return to the home workspace.",
      placement: ComponentPlacement.BottomLeft,
    },
    {
      id: "new-folder",
      target: targets.newFolder,
      title: "Organize connections",
      content: "Use the new folder button to organize connections into groups.",
      placement: ComponentPlacement.BottomRight,
    },
  ];
}
