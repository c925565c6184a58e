import { type ReactNode, use } from "react";
import { DocumentContext } from "../../app";
import type { CdmEntry } from "../connections/tree/cdm-entry";
import type { SectionProperties } from "../feature";
import { connectionLook } from "./connection-look";
import { ModelTree } from "./model-tree";

/** The administration pages that the server on the screen offers. */
export function AdministrationSection({ onUse, page }: SectionProperties): ReactNode {
  const { connectionsDataModel: model } = use(DocumentContext)!;
  const connection = page?.connection;
  if (!connection) return null;
  return (
    <ModelTree<CdmEntry>
      key={connection.id}
      className="administrationSectionTree"
      model={model}
      roots={() => connection.adminEntry?.pages ?? []}
      lookOf={connectionLook}
      onUse={onUse}
    />
  );
}
