import { uuid } from "../../../base";
import type { ConnectionEntryImpl } from "../../connections/tree/connection-entry";
import type { ConnectionPage, DocumentPlace } from "../../documents/open-document";
import type { ConnectionDocumentEntry } from "../../documents/open-document-entry";
import { PageWork } from "../../documents/page-work";

/** Where a document stands in a page of its own. */
export function documentPlace(
  connection: ConnectionEntryImpl,
  text?: string,
  caption = "DB Notebook 1",
): DocumentPlace {
  const page = {
    connection,
    work: new PageWork(connection),
    tabs: [],
    remembered: {},
    shown: async () => {},
    isShown: () => true,
  };
  return {
    entry: { id: uuid(), caption } as ConnectionDocumentEntry,
    page: page as unknown as ConnectionPage,
    content: text === undefined ? undefined : { text },
    changed: () => {},
  };
}
