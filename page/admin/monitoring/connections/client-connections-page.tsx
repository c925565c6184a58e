import type { ConnectionPage, OpenDocument } from "../../../main/documents/open-document";
import { openSql } from "../open-sql";
import { ClientConnections } from "./client-connections";

export function clientConnectionsPage(page: ConnectionPage): OpenDocument {
  return {
    render: (toolbar) => (
      <ClientConnections
        backend={page.connection.backend}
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
