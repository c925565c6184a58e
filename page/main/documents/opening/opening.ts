import { EntityType, Settings } from "../../../app";
import { type ConnectionDetails, EditorType, errorText, ui } from "../../../base";
import { connectionAdvice } from "../../connections/editor/connection-advice";
import type { LoadProgress } from "../../connections/tree/cdm-entry";
import type { ConnectionDataModel } from "../../connections/tree/connection-data-model";
import { openCurrentTables } from "../../connections/tree/current-tables";
import { administrationPage } from "../commands/administration";
import type { ConnectionPage } from "../open-document";
import type { Progress } from "../progress";
import { Wish } from "../wish";
import type { Workplace } from "../workplace";
import { latestPage } from "../workspaces";
import type { DocumentRequest } from "./document-opening";
import { isServerDown, probeServer } from "./offline-page";

export interface PageRequest {
  /** Even if the connection has a page already. */
  createNewWorkspace?: boolean;
  /** The first document: "notebook", "script" or "none"; else what the user prefers. */
  editor?: string;
  /** A page for administration alone, which needs no session for the user's statements. */
  serviceOnly?: boolean;
  suppressAbout?: boolean;
}

/** Opens pages of connections, each with a backend session of its own. */
export class PageOpening {
  private readonly underWay = new Map<
    string,
    { page: Promise<ConnectionPage | undefined>; wish: Wish }
  >();
  /** Ends what is said of the last try, for each connection. */
  private readonly lastTries = new Map<number, AbortController>();

  constructor(
    private readonly workplace: Workplace,
    private readonly connections: Pick<ConnectionDataModel, "createConnectionEntry">,
    private readonly progress: Progress,
  ) {}

  /** Shows a page. Resolves with nothing when there is none to show: the user knows why. */
  async open(
    details: ConnectionDetails,
    request: PageRequest = {},
    wish = new Wish(this.workplace),
  ): Promise<ConnectionPage | undefined> {
    const { createNewWorkspace, serviceOnly = request.editor === "none" } = request;
    const { underWay, workplace } = this;
    const known = latestPage(workplace.recent, details.id, serviceOnly);
    if (known && !createNewWorkspace) {
      return (await workplace.showPage(known)) ? known : undefined;
    }
    // Not asked behind the opening: the session would be there already.
    if (!(await workplace.mayLeave())) return undefined;

    // A tile can be clicked again while its connection opens.
    const key = `${details.id} ${serviceOnly}`;
    const former = underWay.get(key);
    if (former) {
      former.wish.renew();
      return former.page;
    }
    const page = this.openNew(details, { ...request, serviceOnly }, wish);
    underWay.set(key, { page, wish });
    return page.finally(() => underWay.delete(key));
  }

  /**
   * The page that takes the user's own documents, of the connection on the screen or another one. Pages
   * for administration alone never do.
   */
  async userPage(
    connection?: ConnectionDetails,
    wish = new Wish(this.workplace),
  ): Promise<ConnectionPage | undefined> {
    const { pages, recent } = this.workplace;
    const { page } = wish.workspace;
    const details = connection ?? wish.workspace.details;
    if (!details) return undefined;
    const isMeant = page && !page.isService && page.connection.details.id === details.id;
    if (isMeant && pages.includes(page)) return page;
    const options = { editor: "none", serviceOnly: false };
    return latestPage(recent, details.id) ?? (await this.open(details, options, wish));
  }

  private async openNew(
    details: ConnectionDetails,
    request: PageRequest,
    wish: Wish,
  ): Promise<ConnectionPage | undefined> {
    const { progress, workplace } = this;
    const { id, kind } = workplace.workspace;
    const open = async (tell: LoadProgress) => {
      try {
        const page = await this.openOnline(details, request, tell);
        if (!page) return undefined;
        this.lastTries.get(details.id)?.abort();
        await workplace.showPage(page, undefined, wish);
        return page;
      } catch (error) {
        if (kind === "home" && !request.serviceOnly && isServerDown(details, error)) {
          return this.openOffline(details, wish);
        }
        this.lastTries.get(details.id)?.abort();
        const lastTry = new AbortController();
        this.lastTries.set(details.id, lastTry);
        const text = errorText(error) + connectionAdvice(error, details);
        void ui.showErrorMessage(text, { until: lastTry.signal });
        return undefined;
      }
    };
    const page = await progress.during("Starting editor session...", open, id);
    if (!page || page.connection.isOffline) workplace.unsaved?.notOpened(details.id);
    return page;
  }

  private async openOnline(
    details: ConnectionDetails,
    { editor = "default", serviceOnly: isService, suppressAbout }: PageRequest,
    tell: LoadProgress,
  ): Promise<ConnectionPage | undefined> {
    const { workplace } = this;
    // The catalogue's own entry stays closed: sessions, locks and transactions would mix.
    const connection = this.connections.createConnectionEntry(details);
    if (isService) {
      await connection.initializeServiceOnly().catch(async (error) => {
        await connection.close();
        throw error;
      });
      // False when the user gave no password.
    } else if (!(await connection.initialize(tell))) return;
    // The tree says what it could not read; statements run all the same.
    if (!isService) await openCurrentTables(connection).catch(() => {});
    tell("Connection opened, creating the editor...");
    const type = firstDocument(editor, details);
    const caption = type === EntityType.Notebook ? "DB Notebook" : "Script";
    const first = editor === "none" ? [] : [{ type, caption }];
    // What comes back is what the user wants to go on with, not an empty text beside it.
    const isContinued = editor === "default" && (await workplace.unsaved?.hasLost(details.id));
    const documents = isContinued ? [] : first;
    const page = await workplace.openPage(connection, documents, { isService, suppressAbout });
    if (isService) return page;
    void page.work.rest.refresh();
    await workplace.unsaved?.reopen(page, (text) => workplace.openDocument(page, text));
    if (page.tabs.length === 0) {
      for (const document of first) await workplace.openDocument(page, document);
    }
    return page;
  }

  /** What can be done about a server that doesn't answer. */
  private async openOffline(details: ConnectionDetails, wish: Wish): Promise<ConnectionPage> {
    const { workplace } = this;
    const connection = this.connections.createConnectionEntry(details);
    connection.initializeOffline(await probeServer(details));
    const page = await workplace.openPage(connection, [], { isService: true });
    const status = connection.adminEntry?.pages.find(({ pageType }) => pageType === "serverStatus");
    if (status && workplace.documents.canOpen(EntityType.AdminPage, "serverStatus")) {
      await workplace.openDocument(page, administrationPage(page, status));
    }
    await workplace.showPage(page, undefined, wish);
    return page;
  }
}

function firstDocument(editor: string, { settings }: ConnectionDetails): DocumentRequest["type"] {
  const preferred = settings?.defaultEditor
    ? settings.defaultEditor === EditorType.DbNotebook
    : Settings.get<string>("dbEditor.defaultEditor", "script") === "notebook";
  const isNotebook = editor === "default" ? preferred : editor === "notebook";
  return isNotebook ? EntityType.Notebook : EntityType.Script;
}
