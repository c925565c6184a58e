import { type ReactNode, use } from "react";
import { DocumentContext } from "../../app";
import type { AdminPageEntry } from "../connections/tree/administration";
import type { CdmEntry } from "../connections/tree/cdm-entry";
import { administrationPage } from "../documents/commands/administration";
import type { SectionProperties } from "../feature";
import { connectionLook } from "./connection-look";
import { ModelTree } from "./model-tree";

/** The administration pages that the server on the screen offers. */
export function AdministrationSection({
  connection,
  onUse,
  page,
  shownDocument,
}: SectionProperties): ReactNode {
  const { connectionsDataModel: model } = use(DocumentContext)!;
  if (!connection) return null;
  const entries = () => connection.adminEntry?.pages ?? [];
  const isShown = (entry: AdminPageEntry) =>
    page !== undefined && administrationPage(page, entry).id === shownDocument;
  return (
    <ModelTree<CdmEntry>
      key={connection.id}
      className="administrationSectionTree"
      model={model}
      roots={entries}
      current={entries().find(isShown)?.id}
      lookOf={connectionLook}
      onUse={onUse}
    />
  );
}
