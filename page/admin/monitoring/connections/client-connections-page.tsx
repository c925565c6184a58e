import type { ConnectionPage, OpenDocument } from "../../../main/documents/open-document";
import { signedInBackend } from "../../signed-in-backend";
import { openSql } from "../open-sql";
import { ClientConnections } from "./client-connections";

export function clientConnectionsPage(page: ConnectionPage): OpenDocument {
  const backend = signedInBackend(page);
  return {
    render: (toolbar) => (
      <ClientConnections
        backend={backend}
        toolbar={toolbar}
        remembered={page.remembered.clientConnections}
        onRemember={(view) => {
          page.remembered.clientConnections = view;
        }}
        openSql={(text, caption) => openSql(page, text, caption)}
      />
    ),
  };
}
