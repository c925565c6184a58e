import { EntityType, executeAccelerator } from "../../app";
import type { Command } from "../../app/commands/commands";
import { IconGlyph } from "../../controls";
import type { Workplace } from "./workplace";

const hasPage = ({ page }: Workplace) => page !== undefined;
const shown = ({ page }: Workplace) => page?.active?.document;

function openCommand(id: string, title: string, type: EntityType): Command<Workplace> {
  return {
    id,
    title,
    icon: IconGlyph.Add,
    isEnabled: hasPage,
    run: async (workplace) => {
      const { page } = workplace;
      if (page) await workplace.select(page, await workplace.openDocument(page, type));
    },
  };
}

export const executeCommand: Command<Workplace> = {
  id: "run.execute",
  title: "Execute",
  accelerator: executeAccelerator,
  isEnabled: (workplace) => shown(workplace)?.status?.canExecute ?? false,
  run: (workplace) => shown(workplace)?.execute?.(),
};

export const stopCommand: Command<Workplace> = {
  id: "run.stop",
  title: "Stop",
  isEnabled: (workplace) => shown(workplace)?.status?.isBusy ?? false,
  run: (workplace) => shown(workplace)?.stop?.(),
};

export const newScriptCommand = openCommand(
  "desktop.newScriptTab",
  "New SQL Script",
  EntityType.Script,
);

/** What the menus offer for the documents on the screen. */
export const workplaceCommands: readonly Command<Workplace>[] = [
  newScriptCommand,
  openCommand("desktop.newNotebookTab", "New Notebook", EntityType.Notebook),
  // The host asks before it closes the window only when it knows this command.
  { id: "file.open", title: "Open...", isEnabled: () => false, run: () => {} },
  {
    id: "file.closeDocument",
    title: "Close Tab",
    accelerator: "CmdOrCtrl+W",
    isEnabled: hasPage,
    run: async (workplace) => {
      const { page } = workplace;
      // Held before the question: behind it, another tab may be the active one.
      const tab = page?.active;
      if (page && tab && (await workplace.canCloseTab(tab))) await workplace.closeTab(page, tab);
    },
  },
  {
    id: "file.close",
    title: "Close Connection",
    accelerator: "CmdOrCtrl+Shift+W",
    isEnabled: hasPage,
    run: (workplace) => workplace.page && workplace.closePage(workplace.page),
  },
  executeCommand,
  stopCommand,
];
