import type { ReactNode } from "react";
import type { EntityType } from "../../app";
import type { ConnectionDetails } from "../../base";
import type { HubHandlers } from "../../messaging";
import type { ConnectionEntryImpl } from "../connections/tree/connection-entry";
import type { RunOptions } from "../editor/block-runs";
import type {
  ConnectionDocumentEntry,
  ConnectionPageEntry,
  OpenDocumentEntry,
} from "./open-document-entry";
import type { TextFormat } from "./opening/text-format";
import type { PageWork } from "./page-work";

/** What a document tells of itself to its tab, the title bar and the menus. */
export interface DocumentStatus {
  isDirty: boolean;
  /** Something runs that can be stopped. */
  isBusy: boolean;
  canExecute: boolean;
  /** SQL stands at the caret: its statements can run one by one, as text, or be explained. */
  canExecuteParts?: boolean;
}

/** What becomes of changes that a session makes. */
export type SessionStatus = Pick<PageWork, "autoCommit" | "isUncommitted">;

/** Text that is kept in a file. */
export interface DocumentFile {
  /** Where it was read from, or written to last. */
  fileName?: string;
  /** No count of edits: undoing back to the saved text leads back to its version. */
  readonly version: number;
  savedVersion: number;
  /** Grows with all that comes to be kept with the text, such as results. The text alone can be unsaved. */
  answers?: number;
  /** Of the file that it was read from. */
  format?: TextFormat;
  /** Tells the host which content of the file the text is based on: others can write to it, too. */
  fingerprint?: string;
  /** What is written. */
  content(): string | Promise<string>;
  /** The same of a long text, made while the user types on. */
  copy?(): Promise<Blob | undefined>;
}

/** What a document begins with. */
export interface DocumentContent {
  text: string;
  fileName?: string;
  fingerprint?: string;
}

/** The commands that ran before. */
export interface DocumentHistory {
  readonly canGoBack: boolean;
  readonly canGoForward: boolean;
  navigate(backwards: boolean): unknown;
}

/** What the frame adds to a document's own toolbar, by place. */
export type ToolbarItems = Record<"navigation" | "execution" | "editor" | "auxiliary", ReactNode[]>;

/** What a tab holds. It lives from opening to closing, whether its tab is shown or not. */
export interface OpenDocument {
  readonly status?: DocumentStatus;
  readonly file?: DocumentFile;
  /** Rows were changed, and that is not applied yet. */
  readonly hasEdits?: boolean;
  /** Of its own, which ends with it. Others share that of their page. */
  readonly session?: SessionStatus;
  readonly history?: DocumentHistory;
  /** Events of the hub that it serves while it is shown. Menus offer what is served, no more. */
  readonly requests?: HubHandlers;
  /** The component goes with the next tab: it keeps nothing that the user would miss. */
  render(toolbar: ToolbarItems): ReactNode;
  /** Its text takes the keys. */
  focus?(): void;
  execute?(options?: RunOptions): Promise<void>;
  /** Goes on in the language of its file's new name. */
  takeLanguage?(language: string): void;
  /** Puts a text of elsewhere at the caret; whole statements behind the others there, and all when the user has gone on. */
  insertText?(text: string, isAwaited?: boolean): void;
  /** Runs a text of elsewhere beside the document's own, which stays as it is. */
  runText?(text: string): void;
  stop?(): void;
  /** The page has a session again, after the backend had gone. */
  sessionIsBack?(): void;
  /** Asked before anything else takes its place on the screen, perhaps for good. May ask the user. */
  mayLeave?(isClosing?: true): Promise<boolean>;
  /** Called when its component has gone. */
  end?(): Promise<void>;
}

export interface DocumentTab {
  readonly entry: OpenDocumentEntry;
  readonly document: OpenDocument;
  /** To be called when the document may look different in its tab, the title bar or the menus. */
  changed(): void;
  /** Tells the unsaved documents of a page apart. */
  number?: number;
  /** Of a console or diagram: where the user was when it was opened for the same connection. */
  readonly workspaceId?: string;
  /** Of a console, where it is known. */
  readonly connection?: ConnectionDetails;
  /** When the run under way began, in milliseconds. */
  busySince?: number;
  /** Where the user has put it among the tabs of its workspace. New ones come last. */
  place?: number;
}

/** What views of a page remember beyond their tab. The features declare their fields. */
// biome-ignore lint/suspicious/noEmptyInterface: filled by those who remember something.
export interface RememberedViews {}

/** An open connection with a session of its own, and the documents that share it. */
export interface ConnectionPage {
  readonly entry: ConnectionPageEntry;
  readonly connection: ConnectionEntryImpl;
  readonly work: PageWork;
  /** Shows administration pages alone, and never takes scripts. */
  readonly isService: boolean;
  /** Its first notebook doesn't begin with the welcome text. */
  readonly suppressAbout?: boolean;
  readonly tabs: DocumentTab[];
  active?: DocumentTab;
  /** Resolves when the user is there. */
  shown(): Promise<void>;
  /** Whether the user has this document before him, and not another tab. */
  isShown(document: OpenDocument): boolean;
  readonly remembered: RememberedViews;
}

/** For consoles, diagrams and texts without a connection. */
export interface StandalonePlace {
  readonly entry: OpenDocumentEntry;
  readonly content?: DocumentContent;
  /** To be called when the status may have changed. */
  changed(): void;
}

export interface DocumentPlace extends StandalonePlace {
  readonly entry: ConnectionDocumentEntry;
  readonly page: ConnectionPage;
}

/** All that is known of a document before its code is loaded. */
export interface DocumentKind<Place = DocumentPlace> {
  type: EntityType;
  /** Tells administration pages apart. */
  pageType?: string;
  /** It can begin with the text of a file. */
  opensFiles?: boolean;
  open(place: Place): Promise<OpenDocument>;
}
