import type { ComponentType } from "react";
import type { DocumentModels } from "../app";
import type { Command, CommandTable, TreeCommand } from "../app/commands/commands";
import type { CdmEntityType } from "../app/entries/entity-types";
import type { AccordionSectionDescription, IconGlyph } from "../controls";
import type { CdmEntry, LoadProgress, TreeCommands } from "./connections/tree/cdm-entry";
import type { ConnectionEntryImpl } from "./connections/tree/connection-entry";
import type { ConnectionPage, DocumentKind, StandalonePlace } from "./documents/open-document";
import type { OpenDocumentEntry } from "./documents/open-document-entry";

export interface SectionProperties {
  /** None on the home screen. */
  connection?: ConnectionEntryImpl;
  /** Consoles need none. */
  page?: ConnectionPage;
  /** The id of the document on the screen. */
  shownDocument?: string;
  commands: TreeCommands;
  /** For the entries of the tree of open documents. */
  pageCommands: PageCommands;
  /** Shows a bar in the section's title while the work takes its time. */
  track<Result>(work: Promise<Result>): Promise<Result>;
  /** An entry that opens a page of its own was chosen. */
  onUse(entry: CdmEntry): unknown;
}

export type PageCommands = CommandTable<TreeCommand<OpenDocumentEntry>>;

export type CatalogueAction = readonly [title: string, id: string, icon: string | IconGlyph];

/** Which sections the side bar shows. In a browser there is one mode for everything. */
export type SideBarMode = "classic" | "desktopHome" | "desktopGeneral" | "desktopConnection";

/** A part of the side bar. */
export interface SideBarSection
  extends Pick<AccordionSectionDescription, "initialSize" | "minSize" | "maxSize" | "stretch"> {
  id: string;
  caption: string;
  /** The modes of the side bar that show it; all when left out. */
  modes?: readonly SideBarMode[];
  /** Whether it has anything to show for a connection. */
  isOffered?(connection?: ConnectionEntryImpl): boolean;
  isClosedAtFirst?: boolean;
  actions?: readonly Command<ConnectionEntryImpl | undefined>[];
  /** Commands of any feature for the catalogue as a whole, as buttons in the title. */
  catalogueActions?: readonly CatalogueAction[];
  content: ComponentType<SectionProperties>;
}

/** Draws into the elements with these ids, as far as they are there; without ids, where it stands. */
export interface DebuggerProperties {
  contentPortalTargetId?: string;
  sidebarPortalTargetId?: string;
  /** For a pane that can fill the window. */
  toggleDisplayMode?(): void;
}

/** What a folder adds to the main window. */
export interface Feature {
  /** Data that other features may look into, see `DocumentContext`. */
  models?: Partial<DocumentModels>;
  documents?: readonly DocumentKind[];
  standalone?: readonly DocumentKind<StandalonePlace>[];
  sections?: readonly SideBarSection[];
  /** For the entries of the connections' trees. */
  commands?: readonly TreeCommand<CdmEntry>[];
  /** Load what lies below entries of these types. */
  branches?: Partial<
    Record<CdmEntityType, (entry: CdmEntry, progress?: LoadProgress) => Promise<boolean>>
  >;
  /** Shows the traffic with the backend, in a workspace of its own. */
  debugger?: ComponentType<DebuggerProperties>;
  /** Dialogs that others open through the hub. Each registers its own requests. */
  dialogs?: readonly ComponentType<DialogsProperties>[];
}

export interface DialogsProperties {
  /** The one on the screen, if any. */
  page?: ConnectionPage;
  pages?: readonly ConnectionPage[];
}
