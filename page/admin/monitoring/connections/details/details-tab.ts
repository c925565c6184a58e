import type { ReactNode } from "react";
import type { IdKind, ThreadRow } from "../process-list";
import type { Backend } from "./queries";

/** What the tabs can do beyond showing. */
export interface DetailsActions {
  /** Shows the connection with that id, if it is another one that is listed. */
  jump(id: string, kind: IdKind): (() => void) | undefined;
  openSql(text: string, caption: string): void;
}

/** A view of one thread, with statements of its own. */
export interface DetailsTab<Results> {
  id: string;
  caption: string;
  /** Shown only when its results are there. A failure is told with these words before it. */
  failure?: string;
  load(backend: Backend, ids: { thread: string; connection: string }): Promise<Results>;
  /** Without results they have not come yet. */
  render(row: ThreadRow, results: Results | undefined, actions: DetailsActions): ReactNode;
}
