import { type ReactNode, useEffect } from "react";
import { admin } from "./admin";
import { EntityType } from "./app";
import { cloud } from "./cloud";
import { designers } from "./designers";
import { startMigration } from "./main/connections/home/start-migration";
import { communicationDebugger } from "./main/debugger";
import type { Feature } from "./main/feature";
import { MainModule } from "./main/index";
import { sideBar } from "./main/side-bar";
import { rest } from "./rest";

/** Everything the main window can show. The code of a document comes with the first of its kind. */
export const features: readonly Feature[] = [
  sideBar,
  admin,
  cloud,
  communicationDebugger,
  designers,
  rest,
  { commands: [startMigration] },
  {
    documents: [
      {
        type: EntityType.Script,
        opensFiles: true,
        open: async (place) => {
          const { ScriptDocument } = await import("./main/workspaces/script-document");
          return new ScriptDocument(place);
        },
      },
      {
        type: EntityType.Notebook,
        opensFiles: true,
        open: async (place) => {
          const { NotebookDocument } = await import(
            "./main/workspaces/notebooks/notebook-document"
          );
          return new NotebookDocument(place);
        },
      },
    ],
    standalone: [
      {
        type: EntityType.StandaloneDocument,
        opensFiles: true,
        open: async (place) => {
          const { TextDocument } = await import("./main/workspaces/simple-editor");
          return new TextDocument(place);
        },
      },
    ],
  },
  {
    standalone: [
      {
        type: EntityType.ShellSession,
        open: async (place) => {
          const { ConsoleDocument } = await import("./main/workspaces/console/console-document");
          return ConsoleDocument.open(place);
        },
      },
    ],
  },
];

export function MainWindow(): ReactNode {
  // The editor's code is large: it comes while the user still looks around.
  useEffect(() => {
    const load = () => import("./main/workspaces/script-document").catch(() => {});
    const timer = setTimeout(load, 1000);
    return () => clearTimeout(timer);
  }, []);
  return <MainModule features={features} />;
}
