import { EntityType } from "./app";
import { sideBarCommands } from "./main/documents/side-bar-commands";
import type { Feature } from "./main/feature";
import { MainModule } from "./main/index";
import { sideBar } from "./main/side-bar";

const loadEditor = async () => (await import("./main/workspaces/editor-document")).EditorDocument;

/** Everything the main window can show. The code of a document comes with the first of its kind. */
export const features: readonly Feature[] = [
  sideBar,
  { commands: sideBarCommands },
  {
    documents: [
      {
        type: EntityType.Script,
        open: async (place) => new (await loadEditor())(place, false),
      },
      {
        type: EntityType.Notebook,
        open: async (place) => new (await loadEditor())(place, true),
      },
    ],
  },
];

export const MainWindow = () => <MainModule features={features} />;
