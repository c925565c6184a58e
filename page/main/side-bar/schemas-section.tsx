import { type ReactNode, use } from "react";
import { DocumentContext } from "../../app";
import { ConnectionTree } from "../connections/opened/connection-tree";
import type { ConnectionPage } from "../documents/open-document";

export function SchemasSection({ page }: { page?: ConnectionPage }): ReactNode {
  const { connectionsDataModel: model } = use(DocumentContext)!;
  if (!page) return null;
  return <ConnectionTree key={page.entry.id} entry={page.connection} model={model} />;
}
