import { type DocumentModels, EntityType } from "../../../app";
import { errorText, ui, uuid } from "../../../base";
import { desktopCommandRegistry, type HubHandlers, requisitions } from "../../../messaging";
import type { ConnectionEntry } from "../../connections/tree/cdm-entry";
import type { ConnectionEntryImpl } from "../../connections/tree/connection-entry";
import type { DocumentTab } from "../open-document";
import type { ConnectionDocumentEntry } from "../open-document-entry";
import type { DocumentRequest } from "../opening/document-opening";
import type { PageRequest } from "../opening/opening";
import { documentOfFile, openedFileId, showFile, wishes, wishFor } from "../opening/opening-files";
import type { KaloLoginRequest } from "../rest-sdk";
import { Wish } from "../wish";
import type { Workplace } from "../workplace";
import { latestPage } from "../workspaces";
import { canOpenConsoles, openConsole } from "./console-tabs";
import { hasDialog } from "./workplace-commands";

interface ConnectionReference {
  id: number;
  folderPath?: string;
}

declare module "../../../messaging/hub-events" {
  interface HubEvents {
    /** Without a connection or page: the home screen. */
    showPage:
      | (PageRequest & {
          pageId?: string;
          connectionId?: number;
          connectionInfo?: { folderPath?: string };
        })
      | undefined;
    openDocument: {
      connection?: ConnectionReference;
      documentDetails: DocumentRequest;
      /** In a page of its own. */
      force?: boolean;
    };
    /** Shows a text that belongs to no connection. */
    showText: { caption: string; language: string; text: string };
    selectDocument: { documentId: string; connectionId?: number; pageId?: string };
    closeDocument: { documentId: string };
    removeSession: { sessionId: string };
    /** A page for the connection on the screen, and a notebook ("vyr") in it. */
    createNewEditor: { language: string };
    /** Of one page; without its id, of all pages of the connection. */
    sqlSetCurrentSchema: { id?: string; connectionInfo?: { connectionId: number }; schema: string };
    /** For the connection on the screen, if its server can serve it. */
    showTarnpoolNavigator: undefined;
    /** The host reads a file that was chosen in its menu, and sends it under this id. */
    fileIsComing: { resourceId: string };
    /** Puts a text at the caret of an editor in the connection's page. */
    editorInsertText: { connection: ConnectionEntry; text: Promise<string> };
    /** Runs a text in a notebook of the connection's page. */
    editorRunCode: { connection: ConnectionEntry; code: string };
    /** The text of a block that belongs to something the host keeps. */
    codeBlocksUpdate: { linkId: string; code: string };
  }
}

/** What other features and the host can ask for. Asked before `isReady`, they are asked again. */
export function hubRequests(
  workplace: Workplace,
  { connectionsDataModel, documentDataModel }: DocumentModels,
  isReady: () => boolean,
): HubHandlers {
  const { opening } = workplace;
  const find = ({
    folderPath,
    id,
  }: ConnectionReference): Promise<ConnectionEntryImpl | undefined> =>
    connectionsDataModel.findConnectionEntryById(id, folderPath);

  return {
    showPage: async ({ connectionId, connectionInfo, pageId, ...request } = {}) => {
      if (!isReady()) return false;
      const page = workplace.pages.find(({ entry }) => entry.id === pageId);
      if (page && !request.createNewWorkspace) return workplace.showPage(page);
      if (connectionId === undefined && !page) return workplace.showHome();
      const { folderPath } = connectionInfo ?? {};
      const entry = page?.connection ?? (await find({ id: connectionId!, folderPath }));
      return entry !== undefined && (await opening.open(entry.details, request)) !== undefined;
    },
    // Also at once: who has a connection in hand need not wait until all of them are read.
    openConnectionWorkspace: async ({ connection, createNewWorkspace, initialEditor: editor }) => {
      await opening.open(connection.details, { createNewWorkspace, editor });
      // Nothing is to be asked again: the user knows why no page came.
      return true;
    },
    openDocument: async ({ connection, documentDetails, force }) => {
      if (!isReady() || !connection) return false;
      const wish = new Wish(workplace);
      const entry = await find(connection);
      if (!entry) return false;
      const { type } = documentDetails;
      const serviceOnly = type === EntityType.AdminPage;
      const known = !force && latestPage(workplace.recent, entry.details.id, serviceOnly);
      const request = { createNewWorkspace: force, editor: "none", serviceOnly };
      const page = known || (await opening.open(entry.details, request, wish));
      if (!page) return true;
      const notebook = page.tabs.find((tab) => tab.entry.type === type);
      if (type === EntityType.Notebook && notebook) await workplace.showTab(notebook);
      else await workplace.add(page, documentDetails, wish);
      return true;
    },
    editorRunCommand: async ({ command, context: { code, linkId } }) => {
      if (command !== "sendBlockUpdates" || !linkId) return false;
      requisitions.executeRemote("codeBlocksUpdate", { linkId, code });
      return true;
    },
    editorFormats: async (formatting) => {
      const { id } = workplace.workspace;
      // The editor itself tells of a failure.
      await workplace.progress.during("Formatting…", () => formatting, id).catch(() => {});
      return true;
    },
    editorInsertText: async ({ connection, text }) => {
      const wish = new Wish(workplace);
      const inserted = await text;
      const types = [EntityType.Script, EntityType.Notebook] as const;
      const editor = await editorOf(workplace, connection, types, wish);
      editor?.document.insertText?.(inserted, wish.isAwaited);
      return editor !== undefined;
    },
    editorRunCode: async ({ code, connection }) => {
      const editor = await editorOf(
        workplace,
        connection,
        [EntityType.Notebook],
        new Wish(workplace),
      );
      editor?.document.runText?.(code);
      return editor !== undefined;
    },
    editorRunScript: async ({ caption, content }) => {
      const page = await opening.userPage();
      const request = { type: EntityType.Script, caption, content: { text: content } } as const;
      const tab = page && (await workplace.add(page, request));
      void tab?.document.execute?.({ maximized: true });
      return page !== undefined;
    },
    showText: async ({ text, ...document }) => {
      if (!(await workplace.mayLeave())) return true;
      const parameters = { ...document, id: uuid() };
      const request = { type: EntityType.StandaloneDocument, parameters } as const;
      const entry = documentDataModel.openDocument(undefined, request);
      await workplace.showTab(await workplace.openStandalone(entry!, { content: { text } }));
      return true;
    },
    selectDocument: async ({ documentId }) => {
      const isMeant = ({ entry }: { entry: { id: string } }) => entry.id === documentId;
      const page = workplace.pages.find(isMeant);
      if (page) return workplace.showPage(page);
      const tab = workplace.tabs.find(isMeant);
      return tab ? workplace.showTab(tab) : workplace.showHome();
    },
    openSession: async (details) => {
      if (!canOpenConsoles(workplace)) return false;
      await openConsole(workplace, documentDataModel, details);
      return true;
    },
    removeSession: async ({ sessionId }) => {
      // It has ended by itself: there is nothing to ask about.
      const tab = workplace.standalone.find(({ entry }) => entry.id === sessionId);
      return tab !== undefined && workplace.close([tab]);
    },
    closeDocument: async ({ documentId }) => {
      const tab = workplace.tabs.find(({ entry }) => entry.id === documentId);
      return tab !== undefined && workplace.close([tab]);
    },
    createNewEditor: async ({ language }) => {
      if (language === "vyr") await workplace.addOwn({ type: EntityType.Notebook });
      else await workplace.opening.userPage();
      return true;
    },
    fileIsComing: async ({ resourceId }) => {
      if (!hasDialog()) wishes.set(resourceId, new Wish(workplace));
      return true;
    },
    selectFile: async ({ file: [file], resourceId = "" }) => {
      if (!resourceId.startsWith(openedFileId) || !file?.content) return false;
      const wish = wishFor(resourceId);
      // Chosen in the menu bar while a dialog was open.
      if (!wish) return true;
      return showFile(workplace, file.path, file.content, file.fingerprint, wish);
    },
    editorRenameScript: async ({ fileName, fingerprint, id, version }) => {
      const tab = workplace.tabs.find(({ entry }) => entry.id === id);
      if (!tab?.document.file) return false;
      Object.assign(tab.document.file, { fileName, fingerprint, savedVersion: version });
      if (tab.document.takeLanguage) {
        const { details } = (tab.entry as ConnectionDocumentEntry).parent;
        const { language } = documentOfFile(fileName, details.dbType) ?? {};
        if (language) tab.document.takeLanguage(language);
      }
      tab.changed();
      return true;
    },
    showTarnpoolNavigator: () => desktopCommandRegistry.execute("database.admin.tarnpoolNavigator"),
    refreshKaloServiceSdk: async () => {
      await Promise.all(workplace.pages.map(({ work }) => work.rest.reload()));
      return true;
    },
    acceptKaloAuthentication: async ({ request }) => endLogin(workplace, request, true),
    cancelKaloAuthentication: async (request) => endLogin(workplace, request, false),
    sqlSetCurrentSchema: async ({ connectionInfo, id, schema }) => {
      const pages = workplace.pages.filter(({ connection, entry }) =>
        id ? entry.id === id : connection.details.id === connectionInfo?.connectionId,
      );
      try {
        for (const { work } of pages) await work.inTurn(() => work.setCurrentSchema(schema));
      } catch (error) {
        void ui.showErrorMessage(`Cannot set current database schema: ${errorText(error)}`);
        return false;
      }
      await workplace.redraw();
      return true;
    },
  };
}

/** The page whose script has asked knows what to do with the answer. */
async function endLogin(
  { pages }: Workplace,
  request: KaloLoginRequest,
  isAccepted: boolean,
): Promise<boolean> {
  for (const { work } of pages) if (await work.rest.endLogin(request, isAccepted)) return true;
  return false;
}

/**
 * Shows an editor of one of the types in the page that a connection belongs to: the one that is in view
 * there, else the first, else a new one. Nothing when what is on the screen must not be left.
 */
async function editorOf(
  workplace: Workplace,
  connection: ConnectionEntry,
  types: readonly (EntityType.Script | EntityType.Notebook)[],
  wish: Wish,
): Promise<DocumentTab | undefined> {
  const own = workplace.pages.find((page) => page.connection === connection && !page.isService);
  const page = own ?? (await workplace.opening.userPage(connection.details, wish));
  if (!page) return undefined;
  const isMeant = ({ entry }: DocumentTab) => types.some((type) => type === entry.type);
  const tab = page.active && isMeant(page.active) ? page.active : page.tabs.find(isMeant);
  if (!tab) return workplace.add(page, { type: types[0] }, wish);
  // Who no longer waits for it finds it there.
  return (await workplace.showPage(page, tab, wish)) || !wish.isAwaited ? tab : undefined;
}
