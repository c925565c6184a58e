import { EntityType } from "../../app";
import type { DataModelChange } from "../../app/entries/data-model";
import { type ConnectionDetails, connectionFolderKey, type End } from "../../base";
import { requisitions } from "../../messaging";
import type { ConnectionKey } from "../connections/events";
import type { DocumentTab } from "../documents/open-document";
import type { OpenDocumentDataModel } from "../documents/open-document-data-model";
import type {
  ConnectionDocumentEntry,
  OpenDocumentEntry,
  ShellSessionDetails,
  ShellSessionEntry,
} from "../documents/open-document-entry";
import type { Workplace } from "../documents/workplace";

declare module "../../messaging/hub-events" {
  interface HubEvents {
    /** For a host that shows what is open in a tree of its own. */
    documentOpened: {
      pageId: string;
      connection?: ConnectionDetails;
      documentDetails: Pick<
        ConnectionDocumentEntry,
        "id" | "caption" | "type" | "language" | "pageType"
      >;
    };
    /** Without an id, the whole page has closed. */
    documentClosed: { pageId: string; id?: string; connectionInfo?: ConnectionKey };
    sessionAdded: ShellSessionDetails;
    sessionRemoved: ShellSessionDetails;
  }
}

/** Tells the host of all that opens and closes. */
export function followDocuments(model: OpenDocumentDataModel): End {
  return model.subscribe((changes) => {
    for (const change of changes) tell(change);
  });
}

function tell({ action, entry }: DataModelChange<OpenDocumentEntry>): void {
  if (!entry || (action !== "add" && action !== "remove")) return;
  const hasOpened = action === "add";
  const { caption, id, language, pageType, parent, type } = entry as ConnectionDocumentEntry;
  switch (type) {
    case EntityType.ShellSession: {
      const { details } = entry as ShellSessionEntry;
      requisitions.executeRemote(hasOpened ? "sessionAdded" : "sessionRemoved", details);
      break;
    }
    case EntityType.ConnectionPage:
      if (!hasOpened) requisitions.executeRemote("documentClosed", { pageId: id });
      break;
    case EntityType.Notebook:
    case EntityType.Script:
    case EntityType.AdminPage:
    case EntityType.StandaloneDocument: {
      const connection = parent?.details;
      const pageId = parent?.id ?? id;
      const connectionInfo = connection && connectionFolderKey(connection);
      const documentDetails = { id, caption, type, language, pageType };
      if (hasOpened) {
        requisitions.executeRemote("documentOpened", { pageId, connection, documentDetails });
      } else requisitions.executeRemote("documentClosed", { pageId, id, connectionInfo });
    }
  }
}

/** Tells the host what the user has gone to. */
export function tellSelection({ page, workspace }: Workplace, tab: DocumentTab | undefined): void {
  const connectionId = workspace.details?.id;
  const pageId = page?.entry.id;
  if (!tab) requisitions.executeRemote("selectConnectionWorkspace", { connectionId: -1 });
  else {
    requisitions.executeRemote("selectDocument", {
      connectionId,
      documentId: tab.entry.id,
      pageId,
    });
  }
}
