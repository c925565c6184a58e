import { type ReactNode, use } from "react";
import { CdmEntityType, DocumentContext, hiddenSystemSchemas, Settings } from "../../app";
import { offered, type TreeCommand } from "../../app/commands/commands";
import { partition } from "../../base";
import { Accordion, Assets, IconGlyph } from "../../controls";
import { requisitions } from "../../messaging";
import { isConnection, isGroup } from "../connections/tree/catalogue-entries";
import type { CdmEntry } from "../connections/tree/cdm-entry";
import type { SectionProperties } from "../feature";
import { connectionLook } from "./connection-look";
import { insertName } from "./insert-name";
import { menuOf } from "./menus";
import { ModelTree } from "./model-tree";

/** The catalogue as a tree: folders, and connections to open. */
export function ConnectionsSection(properties: SectionProperties): ReactNode {
  return <Catalogue {...properties} canOpen={isGroup} />;
}

/** The same with all that the connections hold. */
export function FullConnectionsSection(properties: SectionProperties): ReactNode {
  return <Catalogue {...properties} />;
}

function Catalogue({
  canOpen,
  commands,
  onUse,
  track,
}: SectionProperties & { canOpen?(entry: CdmEntry): boolean }): ReactNode {
  const { connectionsDataModel: model } = use(DocumentContext)!;
  if (model.roots.length === 0) {
    return model.isLoaded && <Accordion.Item caption="<no connections>" />;
  }
  const { runNotebookIcon, runScriptIcon } = Assets.db;
  const documentation = [
    offered(commands, "KALO Service Documentation", "vyr.kalo.docs.service", Assets.misc.docsIcon),
  ];
  const openWith = (what: string, id: string, icon: string) =>
    offered(commands, `Open New Connection using ${what}`, `vyr.openConnection:${id}`, icon);
  const buttons = [
    openWith("Notebook", "notebook", runNotebookIcon),
    openWith("SQL Script", "script", runScriptIcon),
    ...(canOpen ? [] : [refreshConnection]),
  ];
  return (
    <ModelTree<CdmEntry>
      className="connectionTree"
      model={model}
      roots={() => inOrder(model.roots)}
      canOpen={canOpen}
      childrenOf={(entry) => inOrder((entry.getChildren?.() ?? []).filter(isShown))}
      lookOf={connectionLook}
      menuOf={(entry) => menuOf(entry, commands)}
      buttonsOf={(entry) => {
        if (isConnection(entry)) return buttons;
        return entry.type === CdmEntityType.KaloService ? documentation : [];
      }}
      onUse={onUse}
      onOpen={open}
      track={track}
    />
  );
}

/** Where the tree shows what the connection holds. */
const refreshConnection: TreeCommand<CdmEntry> = {
  id: "refreshConnection",
  title: "Refresh Connection",
  icon: IconGlyph.Refresh,
  run: async (entry) => [entry],
};

/** A connection opens as its tile does; the name of anything else goes into the editor. */
function open(entry: CdmEntry): void {
  if (!isConnection(entry)) {
    insertName(entry);
    return;
  }
  const request = { connection: entry, createNewWorkspace: true, initialEditor: "default" };
  void requisitions.execute("openConnectionWorkspace", request);
}

function isShown({ caption, connection, type }: CdmEntry): boolean {
  const isHidden = type === CdmEntityType.Schema && hiddenSystemSchemas.has(caption);
  return !isHidden || connection?.state.payload?.showSystemSchemas === true;
}

function inOrder(entries: readonly CdmEntry[]): readonly CdmEntry[] {
  if (!Settings.get("connectionBrowser.sortFoldersFirst", true)) return entries;
  const [folders, others] = partition(entries, isGroup);
  return [...folders, ...others];
}
