import { type DocumentModels, EntityType } from "../../../app";
import type { TreeCommand } from "../../../app/commands/commands";
import {
  connectionFolderKey,
  DBType,
  loadFileAsText,
  quoteIdentifier,
  selectFile,
  ui,
} from "../../../base";
import { requisitions } from "../../../messaging";
import { ConnectionProcessor } from "../../connections/storing/connection-processor";
import type { CdmEntry } from "../../connections/tree/cdm-entry";
import { createObjectScript } from "../../connections/tree/object-scripts";
import { type RoutineKind, routineTemplate } from "../opening/routine-templates";
import { Wish } from "../wish";
import type { Workplace } from "../workplace";
import { canOpenConsoles, openConsole } from "./console-tabs";
import { canOpenDiagrams, openSchemaDiagram } from "./diagram-tabs";
import { logOut } from "./log-out";

type EntryCommand = TreeCommand<CdmEntry>;

/** What the side bar offers that ends in a tab, or concerns all of them. */
export function sideBarCommands(
  workplace: Workplace,
  models: DocumentModels,
): readonly EntryCommand[] {
  const { opening } = workplace;

  /** For commands after which no tree has to load anything again. */
  const command = (
    id: string,
    title: string,
    run: (entry: CdmEntry) => unknown,
    isEnabled?: (entry: CdmEntry) => boolean,
  ): EntryCommand => ({
    id,
    title,
    isEnabled,
    run: async (entry) => {
      await run(entry);
      return undefined;
    },
  });

  const openScript = async (
    { connection }: CdmEntry,
    caption: string,
    code: string | Promise<string>,
  ) => {
    const wish = new Wish(workplace, caption);
    const text = await code;
    const request = { type: EntityType.Script, caption, content: { text } } as const;
    if (connection) await workplace.addOwn(request, connection.details, wish);
  };

  /** Always in a page of its own. */
  const connectWith = (editor: "script" | "notebook", title: string) =>
    command(`vyr.openConnection:${editor}`, title, async ({ connection }) => {
      if (connection) await opening.open(connection.details, { editor, createNewWorkspace: true });
    });

  // The entry is the folder of such objects in their schema.
  const createRoutine = (kind: RoutineKind, proposed: string) =>
    command(
      `vyr.create${kind}`,
      kind === "LibraryJs" ? "Create Library" : "Create Stored Routine",
      async (entry) => {
        const schema = entry.parent?.caption ?? "";
        const what = kind === "LibraryJs" ? "Library" : "Routine";
        const title = `New ${what} on Schema ${quoteIdentifier(schema)}`;
        const prompt = `Please enter a name for the new ${what.toLowerCase()}:`;
        const answer = await ui.showInputBox(title, proposed, prompt);
        if (answer === undefined) return;
        const name = answer.trim() || proposed;
        await openScript(entry, name, routineTemplate(kind, schema, name));
      },
      isOstra,
    );

  return [
    connectWith("script", "Connect with New SQL Script"),
    connectWith("notebook", "Connect with New Notebook"),
    command(
      "vyr.newSessionUsingConnection",
      "Open New Ostra Shell Console",
      async ({ caption, connection }) => {
        const details = connection?.details;
        const session = { caption, dbConnectionId: details?.id };
        await openConsole(workplace, models.documentDataModel, session, details);
      },
      (entry) => isOstra(entry) && canOpenConsoles(workplace),
    ),
    command("addConsole", "Open New Shell Console", () =>
      openConsole(workplace, models.documentDataModel),
    ),
    command(
      "vyr.newSchemaDiagram",
      "New Schema Diagram",
      () => openSchemaDiagram(workplace, models.documentDataModel),
      () => canOpenDiagrams(workplace),
    ),
    command(
      "setCurrentSchemaMenuItem",
      "Set As Current Database Schema",
      async ({ caption: schema, connection }) => {
        if (!connection) return;
        const connectionInfo = connectionFolderKey(connection.details);
        await requisitions.execute("sqlSetCurrentSchema", { connectionInfo, schema });
      },
      // It is that of the pages: a console chooses its own.
      (entry) =>
        isOstra(entry) &&
        workplace.pages.some(
          ({ connection }) =>
            connection.isOpen && connection.details.id === entry.connection?.details.id,
        ),
    ),
    command("vyr.editRoutine", "Edit Stored Routine", async (entry) => {
      const options = {
        upperCase: true,
        useDelimiter: true,
        includeDrop: true,
        bareStatement: true,
      };
      await openScript(entry, entry.caption, createObjectScript(entry, options));
    }),
    createRoutine("Procedure", "new_procedure"),
    createRoutine("ProcedureJs", "new_procedure"),
    createRoutine("Function", "new_function"),
    createRoutine("FunctionJs", "new_function"),
    createRoutine("LibraryJs", "new_library"),
    command("vyr.collapseAll", "Collapse All", () => {
      const { connectionsDataModel: model } = models;
      for (const { state } of model.roots) state.expanded = false;
      model.notifySubscribers(model.roots.map((entry) => ({ action: "update", entry })));
    }),
    command("vyr.logOut", "Log Out", () => logOut(workplace, models)),
    command("vyr.importDavenloftConnections", "Import Connections", async () => {
      const [file] = (await selectFile([".xml"], false)) ?? [];
      if (!file) return;
      const xml = await loadFileAsText(file);
      await ConnectionProcessor.importOstraDavenloftConnections(xml, models.connectionsDataModel);
    }),
  ];
}

const isOstra = ({ connection }: CdmEntry) => connection?.details.dbType === DBType.Ostra;
