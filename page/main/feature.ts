import type { ComponentType } from "react";
import type { Command, TreeCommand } from "../app/commands/commands";
import type { CdmEntityType } from "../app/entries/entity-types";
import type { CdmEntry } from "./connections/tree/cdm-entry";
import type { ConnectionPage, DocumentKind, StandalonePlace } from "./documents/open-document";
import type { Workplace } from "./documents/workplace";

/** A part of the side bar. */
export interface SideBarSection {
  id: string;
  caption: string;
  /** The modes of the side bar that show it; all when left out. */
  modes?: readonly string[];
  actions?: readonly Command<Workplace>[];
  /** Without a page on the home screen. */
  content: ComponentType<{ page?: ConnectionPage }>;
}

/** What a folder adds to the main window. */
export interface Feature {
  documents?: readonly DocumentKind[];
  standalone?: readonly DocumentKind<StandalonePlace>[];
  sections?: readonly SideBarSection[];
  /** For the entries of the connections' trees. */
  commands?: readonly TreeCommand<CdmEntry>[];
  /** Load what lies below entries of these types. */
  branches?: Partial<Record<CdmEntityType, (entry: CdmEntry) => Promise<boolean>>>;
  /** Dialogs that others open through the hub. Each registers its own requests. */
  dialogs?: readonly ComponentType[];
}
