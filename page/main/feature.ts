import type { ComponentType } from "react";
import type { DocumentKind } from "./documents/open-document";
import type { ConnectionPage } from "./documents/workplace";

/** A part of the side bar beside an open connection. */
export interface SideBarSection {
  id: string;
  caption: string;
  content: ComponentType<{ page: ConnectionPage }>;
}

/** What a folder adds to the main window. */
export interface Feature {
  documents?: readonly DocumentKind[];
  sections?: readonly SideBarSection[];
}
