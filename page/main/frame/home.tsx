import type { ReactNode } from "react";
import type { DocumentModels } from "../../app";
import { commandButtons } from "../../app/commands/commands";
import { isDesktopHost } from "../../base";
import { Assets } from "../../controls";
import { ConnectionBrowser } from "../connections/home/connection-browser";
import { ConnectionProcessor } from "../connections/storing/connection-processor";
import type { TreeCommands } from "../connections/tree/cdm-entry";
import { canOpenConsoles, openConsoleHere } from "../documents/commands/console-tabs";
import type { Workplace } from "../documents/workplace";

/** The home screen: the user's connections. */
export function Home({
  commands,
  models: { connectionsDataModel: model, documentDataModel },
  workplace,
}: {
  commands: TreeCommands;
  models: DocumentModels;
  workplace: Workplace;
}): ReactNode {
  const newConsole = {
    id: "newConsoleMenuButton",
    title: "Open New Shell Console",
    icon: Assets.toolbar.newShellConsoleIcon,
    isEnabled: () => canOpenConsoles(workplace),
    run: () => openConsoleHere(workplace, documentDataModel),
  };
  return (
    <ConnectionBrowser
      commands={commands}
      showToolbar={!isDesktopHost()}
      toolbarItems={{ navigation: commandButtons([newConsole], undefined), auxiliary: [] }}
      onAddConnection={(entry) => ConnectionProcessor.addConnection(entry, model)}
      onUpdateConnection={(entry, details) =>
        ConnectionProcessor.updateConnection(entry, details, model)
      }
      onRemoveConnection={(entry) => void ConnectionProcessor.removeConnection(entry, model)}
    />
  );
}
