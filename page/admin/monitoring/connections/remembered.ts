import type { JumpHistory } from "./jump-history";
import type { ListOptions } from "./process-list";

declare module "../../../main/documents/open-document" {
  interface RememberedViews {
    clientConnections?: RememberedConnections;
  }
}

/** What the user finds again when the page is opened once more. */
export interface RememberedConnections extends ListOptions {
  showDetails: boolean;
  selectedTab: string;
  selectedThread?: string;
  /** What was typed into the box of the connection id, while that is no choice yet. */
  enteredId?: string;
  detailsWidth: number;
  history: JumpHistory;
  columnWidths: Readonly<Record<string, number>>;
}

export const firstView: RememberedConnections = {
  hideSleepingConnections: false,
  showBackgroundThreads: false,
  showFullInfoColumn: false,
  showDetails: false,
  selectedTab: "propsTab",
  detailsWidth: 430,
  history: { ids: [], at: -1 },
  columnWidths: {},
};
