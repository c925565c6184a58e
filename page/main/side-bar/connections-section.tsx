import { type ReactNode, use } from "react";
import { DocumentContext, Settings } from "../../app";
import { partition } from "../../base";
import { Accordion } from "../../controls";
import type { CdmEntry } from "../connections/tree/cdm-entry";
import { isConnection, isGroup } from "../connections/tree/connection-data-model";
import type { SectionProperties } from "../feature";
import { connectionLook } from "./connection-look";
import { menuOf } from "./menus";
import { ModelTree } from "./model-tree";

/** The catalogue as a tree: folders, and connections to open. */
export function ConnectionsSection({ commands, onUse, track }: SectionProperties): ReactNode {
  const { connectionsDataModel: model } = use(DocumentContext)!;
  if (model.roots.length === 0) return <Accordion.Item caption="<no connections>" />;
  const buttons = ["vyr.openConnection:notebook", "vyr.openConnection:script"].flatMap(
    (id) => commands.get(id) ?? [],
  );
  return (
    <ModelTree<CdmEntry>
      className="connectionTree"
      model={model}
      roots={() => inOrder(model.roots)}
      canOpen={isGroup}
      childrenOf={(entry) => inOrder(entry.getChildren?.() ?? [])}
      lookOf={connectionLook}
      menuOf={(entry) => menuOf(entry, commands)}
      buttonsOf={(entry) => (isConnection(entry) ? buttons : [])}
      onOpen={onUse}
      track={track}
    />
  );
}

function inOrder(entries: readonly CdmEntry[]): readonly CdmEntry[] {
  if (!Settings.get("connectionBrowser.sortFoldersFirst", true)) return entries;
  const [folders, others] = partition(entries, isGroup);
  return [...folders, ...others];
}
