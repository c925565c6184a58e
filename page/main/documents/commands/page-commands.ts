import { EntityType } from "../../../app";
import type { TreeCommand } from "../../../app/commands/commands";
import { DBType } from "../../../base";
import type { ConnectionPage } from "../open-document";
import type { OpenDocumentDataModel } from "../open-document-data-model";
import type { ConnectionPageEntry, OpenDocumentEntry } from "../open-document-entry";
import { openFile, sqlFiles } from "../opening/opening-files";
import type { Workplace } from "../workplace";
import { canOpenConsoles, openConsole } from "./console-tabs";

type PageCommand = TreeCommand<OpenDocumentEntry>;

/** What the tree of all that is open offers for its pages, and for what is in them. */
export function pageCommands(
  workplace: Workplace,
  model: OpenDocumentDataModel,
): readonly PageCommand[] {
  const pageOf = ({ id }: OpenDocumentEntry) =>
    workplace.pages.find(({ entry }) => entry.id === id);
  const isOnline = (entry: OpenDocumentEntry) => pageOf(entry)?.connection.isOffline === false;

  const command = (
    id: string,
    title: string,
    run: (page: ConnectionPage) => unknown,
    isEnabled = isOnline,
  ): PageCommand => ({
    id,
    title,
    isEnabled,
    run: async (entry) => {
      const page = pageOf(entry);
      if (page) await run(page);
      return undefined;
    },
  });

  const newScript = (id: string, title: string, language?: string) =>
    command(id, title, async (page) => {
      // Pages for administration alone take no scripts.
      const request = { type: EntityType.Script, language } as const;
      if (page.isService) await workplace.addOwn(request, page.connection.details);
      else await workplace.add(page, request);
    });

  return [
    newScript("vyr.addScript", "New SQL Script"),
    newScript("vyr.newScriptJs", "New JavaScript Script", "javascript"),
    newScript("vyr.newScriptTs", "New TypeScript Script", "typescript"),
    command("vyr.loadScriptFromDisk", "Load SQL Script from Disk", async (page) => {
      if (await workplace.showPage(page)) await openFile(workplace, sqlFiles);
    }),
    command(
      "vyr.newSessionUsingConnection",
      "Open New Ostra Shell Console",
      ({ connection: { details } }) => {
        const session = { caption: details.caption, dbConnectionId: details.id };
        return openConsole(workplace, model, session, details);
      },
      (entry) =>
        (entry as ConnectionPageEntry).details.dbType === DBType.Ostra &&
        isOnline(entry) &&
        canOpenConsoles(workplace),
    ),
    {
      id: "closeDocument",
      title: "Close Document",
      run: async (entry) => {
        const tab = workplace.tabs.find((each) => each.entry === entry);
        if (tab) await workplace.close([tab]);
        return undefined;
      },
    },
  ];
}
