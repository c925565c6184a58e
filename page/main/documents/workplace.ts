// Not from the index of the folder: that needs a page, and these rules are tested without one.
import { EntityType } from "../../app/entries/entity-types";
import { type ConnectionDetails, ui, uuid } from "../../base";
import type { ConnectionDataModel } from "../connections/tree/connection-data-model";
import type { ConnectionEntryImpl } from "../connections/tree/connection-entry";
import { freeNumber, pageCaption, tabCaption } from "./captions";
import {
  type Closing,
  closingOf,
  closingQuestion,
  isUnsaved,
  type Leaving,
  lossesOf,
  neighbourOf,
} from "./closing";
import { ListedConnections } from "./listed-connections";
import type { ConnectionPage, DocumentContent, DocumentTab } from "./open-document";
import type { OpenDocumentDataModel } from "./open-document-data-model";
import type { ConnectionDocumentEntry, OpenDocumentEntry } from "./open-document-entry";
import {
  type DocumentKinds,
  DocumentOpening,
  type DocumentRequest,
} from "./opening/document-opening";
import { PageOpening } from "./opening/opening";
import { textsAreWritten } from "./opening/sent-texts";
import type { UnsavedTexts } from "./opening/unsaved-texts";
import { PageWork } from "./page-work";
import { Progress } from "./progress";
import { Stopping } from "./stopping";
import { Wish } from "./wish";
import {
  connectionOf,
  connectionWorkspaceId,
  debuggerWorkspaceId,
  homeWorkspaceId,
  type OpenTabs,
  tabOf,
  type Workspace,
  workspacesOf,
} from "./workspaces";

/** Everything open in the window, and which of it is shown. Asks before something is lost, once. */
export class Workplace implements OpenTabs {
  readonly pages: ConnectionPage[] = [];
  readonly standalone: DocumentTab[] = [];
  /** The pages by their last use, the latest first. */
  readonly recent: ConnectionPage[] = [];
  hasDebugger = false;

  readonly documents: DocumentOpening;
  readonly progress: Progress;
  readonly opening: PageOpening;
  readonly stopping: Stopping;
  readonly listed: ListedConnections;
  latestWish?: Wish;
  /** A new text. The commands behind its own are meant for it. */
  arriving?: Promise<unknown>;

  private shownId: string = homeWorkspaceId;
  /** By workspace. */
  private readonly latest = new Map<string, DocumentTab>();
  /** Documents that are being opened, by id: a second wish gets the same one. */
  private readonly openings = new Map<string, Promise<DocumentTab>>();
  /** Pages where the user is waited for. */
  private readonly awaited = new Map<ConnectionPage, Array<() => void>>();
  /** What the user is being asked about. */
  private readonly asking = new Set<unknown>();

  constructor(
    kinds: DocumentKinds,
    private readonly model: OpenDocumentDataModel,
    connections: Pick<ConnectionDataModel, "createConnectionEntry">,
    /** Resolves when the screen shows what is here. */
    readonly redraw: () => Promise<void>,
    readonly unsaved?: UnsavedTexts,
    /** What the user is at, beside the documents. */
    readonly inHand?: () => unknown,
    /** Keeps what is typed until the text that it is meant for is there. */
    private readonly typeAhead = (open: () => Promise<DocumentTab>) => open(),
  ) {
    this.documents = new DocumentOpening(kinds, model, redraw, unsaved);
    this.progress = new Progress(redraw);
    this.opening = new PageOpening(this, connections, this.progress);
    this.stopping = new Stopping(redraw);
    this.listed = new ListedConnections(this, connections);
  }

  get workspaces(): Workspace[] {
    return workspacesOf(this);
  }

  get workspace(): Workspace {
    const { workspaces } = this;
    return workspaces.find(({ id }) => id === this.shownId) ?? workspaces[0];
  }

  /** None on the home screen, and beside what belongs to no connection. */
  get page(): ConnectionPage | undefined {
    return this.workspace.page;
  }

  /** The document on the screen. */
  get tab(): DocumentTab | undefined {
    const { workspace } = this;
    return tabOf(workspace, this.latest.get(workspace.id));
  }

  get tabs(): DocumentTab[] {
    return [...this.pages.flatMap((page) => page.tabs), ...this.standalone];
  }

  // Opening. What is opened is shown by `show`.

  /** Takes over an open connection. If its documents cannot be shown, it ends and nothing stays. */
  async openPage(
    connection: ConnectionEntryImpl,
    documents: readonly DocumentRequest[],
    options: { isService?: boolean; suppressAbout?: boolean } = {},
  ): Promise<ConnectionPage> {
    const { details } = connection;
    const others = this.pages.filter((page) => page.connection.details.id === details.id);
    const captions = others.map(({ entry }) => entry.caption);
    const caption = pageCaption(details.caption, captions);
    const entry = this.model.addConnectionWorkspace(undefined, details, uuid(), caption);
    const page: ConnectionPage = {
      entry,
      connection,
      // Title bar and trees show the session, whatever documents there are.
      work: new PageWork(connection, entry, () => {
        if (this.pages.includes(page)) page.tabs[0]?.changed();
      }),
      isService: false,
      tabs: [],
      shown: () => this.whenShown(page),
      isShown: (document) => this.tab?.document === document,
      remembered: {},
      ...options,
    };
    try {
      for (const document of documents) await this.openDocument(page, document);
    } catch (error) {
      await this.endPage(page);
      throw error;
    }
    const { tab } = this;
    this.pages.push(page);
    this.recent.push(page);
    this.stayAt(tab);
    return page;
  }

  async openDocument(page: ConnectionPage, request: DocumentRequest): Promise<DocumentTab> {
    const known = page.tabs.find(({ entry }) => entry.id === request.id);
    if (known) return known;
    const { id = uuid() } = request;
    const opening = this.openings.get(id) ?? this.documents.inPage(page, { ...request, id });
    this.openings.set(id, opening);
    try {
      const tab = await opening;
      if (!page.tabs.includes(tab)) {
        // Only now: others can have been opened meanwhile.
        tab.number = freeNumber(page, tab.number);
        page.tabs.push(tab);
      }
      page.active ??= tab;
      return tab;
    } finally {
      this.openings.delete(id);
    }
  }

  /** Opens a document and shows it. Nothing is opened when what is on the screen must not be left. */
  async add(
    page: ConnectionPage,
    request: DocumentRequest,
    wish?: Wish,
  ): Promise<DocumentTab | undefined> {
    if (!(await this.mayLeave(wish))) return undefined;
    const open = async () => {
      const tab = await this.openDocument(page, request);
      // Whatever was written before: the host's menus leave the focus there.
      if (await this.showPage(page, tab, wish)) tab.document.focus?.();
      return tab;
    };
    // With a wish, who types on is at something else.
    if (wish) return open();
    const tab = this.typeAhead(open);
    const arrived = () => {};
    // Without the tab itself, which is to go when it is closed.
    this.arriving = tab.then(arrived, arrived);
    return tab;
  }

  /** The same in the page that takes the user's own documents. One that has to be opened can come late. */
  async addOwn(
    request: DocumentRequest,
    connection?: ConnectionDetails,
    wish?: Wish,
  ): Promise<DocumentTab | undefined> {
    const known = [...this.pages];
    const opening = wish ?? new Wish(this);
    const page = await this.opening.userPage(connection, opening);
    return page && (await this.add(page, request, known.includes(page) ? wish : opening));
  }

  async openStandalone(
    entry: OpenDocumentEntry,
    begin: { content?: DocumentContent; connection?: ConnectionDetails } = {},
  ): Promise<DocumentTab> {
    const known = this.standalone.find((tab) => tab.entry.id === entry.id);
    if (known) return known;
    const { details, id } = this.workspace;
    const isOfHere = details !== undefined && connectionOf(entry)?.id === details.id;
    const tab = await this.documents.alone(entry, {
      ...begin,
      workspaceId: isOfHere ? id : undefined,
    });
    const rank = (other: DocumentTab) => standaloneOrder.indexOf(other.entry.type);
    const behind = this.standalone.findLastIndex((other) => rank(other) <= rank(tab));
    this.standalone.splice(behind + 1, 0, tab);
    return tab;
  }

  // Showing.

  /** False when what is on the screen must not be left, or the user no longer waits for the wish. */
  async show(workspaceId: string, chosen?: DocumentTab, wish?: Wish): Promise<boolean> {
    const workspace = this.workspaces.find(({ id }) => id === workspaceId);
    const tab = chosen ?? (workspace && tabOf(workspace, this.latest.get(workspaceId)));
    const isShown = tab === this.tab;
    if (!isShown && !(await this.mayLeave(wish))) return false;
    if (wish && !wish.isAwaited) {
      // Its tab is there, for when he comes.
      await this.redraw();
      const caption = chosen ? tabCaption(chosen) : workspace?.caption;
      const news = `"${caption}" is open now${wish.name ? `, with "${wish.name}"` : ""}.`;
      if (tab !== this.tab) void ui.showInformationMessage(news);
      return false;
    }
    this.shownId = workspaceId;
    if (tab) this.latest.set(workspaceId, tab);
    wish?.follow();
    const { page } = this;
    if (page) {
      if (tab && page.tabs.includes(tab)) page.active = tab;
      drop(this.recent, [page]);
      this.recent.unshift(page);
    }
    await this.redraw();
    // A text that comes into view takes the keys by itself.
    if (isShown) tab?.document.focus?.();
    if (page) {
      for (const arrive of this.awaited.get(page) ?? []) arrive();
      this.awaited.delete(page);
    }
    return true;
  }

  private async whenShown(page: ConnectionPage): Promise<void> {
    if (page === this.page) return;
    await new Promise<void>((arrive) =>
      this.awaited.set(page, [...(this.awaited.get(page) ?? []), arrive]),
    );
  }

  showHome(): Promise<boolean> {
    return this.show(homeWorkspaceId);
  }

  showPage(page: ConnectionPage, tab?: DocumentTab, wish?: Wish): Promise<boolean> {
    return this.show(connectionWorkspaceId(page.connection.details.id, page.entry.id), tab, wish);
  }

  /** The debugger goes on while another workspace is shown, and ends when it is closed. */
  async toggleDebugger(): Promise<void> {
    if (!this.hasDebugger && !(await this.mayLeave())) return;
    this.hasDebugger = !this.hasDebugger;
    if (this.hasDebugger) await this.show(debuggerWorkspaceId);
    // Its places are on the screen by now, so that it can draw into them.
    await this.redraw();
  }

  /** Wherever it is. */
  async showTab(tab: DocumentTab, wish?: Wish): Promise<boolean> {
    const workspace = this.workspaces.find(({ tabs }) => tabs.includes(tab));
    return workspace !== undefined && (await this.show(workspace.id, tab, wish));
  }

  /** Asks about what would go with the view on the screen: what is typed into a grid, for one. */
  async mayLeave(wish?: Wish, isClosing?: true): Promise<boolean> {
    if (wish && !wish.isAwaited) return true;
    const { tab } = this;
    if ((await tab?.document.mayLeave?.(isClosing)) === false) return false;
    // Changes can take long to apply. Who has gone elsewhere meanwhile is not taken away from there, and nothing closes.
    return wish !== undefined || tab === this.tab;
  }

  /** A connection can get another name while pages of it are open. */
  followNames(): void {
    const renamed = this.pages.filter(
      ({ connection }) => connection.caption !== connection.details.caption,
    );
    if (renamed.length === 0) return;
    for (const { connection, entry } of renamed) {
      const { caption } = connection.details;
      // The page keeps its number.
      entry.caption = caption + entry.caption.slice(connection.caption.length);
      connection.caption = caption;
    }
    this.model.notifySubscribers(renamed.map(({ entry }) => ({ action: "update", entry })));
    void this.redraw();
  }

  /** To the place of another one. */
  moveTab(tab: DocumentTab | ConnectionPage, target: DocumentTab | ConnectionPage): void {
    const shown = [...this.workspace.tabs];
    for (const list of [this.pages, this.standalone, shown] as unknown[][]) {
      const [from, to] = [list.indexOf(tab), list.indexOf(target)];
      if (from >= 0 && to >= 0) list.splice(to, 0, ...list.splice(from, 1));
    }
    // Consoles can stand between the documents of the page.
    for (const [place, each] of shown.entries()) each.place = place;
    void this.redraw();
  }

  // Closing.

  /** Closes documents, and pages with all of theirs. False when the user would rather keep them. */
  async close(tabs: readonly DocumentTab[], pages: readonly ConnectionPage[] = []) {
    const closing = closingOf(this, tabs, pages);
    const all = [...closing.tabs, ...closing.pages];
    if (all.some((each) => this.asking.has(each))) return false;
    for (const each of all) this.asking.add(each);
    try {
      // The workspace on the screen can be another one, with unsaved documents of its own.
      const whole = this.workspaces.find(
        ({ tabs }) =>
          tabs.length === closing.tabs.length && tabs.every((tab) => closing.tabs.includes(tab)),
      );
      const several = whole ? (`close "${whole.caption}"` as const) : "close the tabs";
      const what = closing.tabs.length > 1 ? several : "close the tab";
      if (!(await this.mayLose(closing, what))) return false;
      await this.remove(closing);
    } finally {
      for (const each of all) this.asking.delete(each);
    }
    return true;
  }

  closePage(page: ConnectionPage): Promise<boolean> {
    return this.close([], [page]);
  }

  async mayCloseWindow(what: Leaving = "close the window"): Promise<boolean> {
    if (!(await this.mayLose(this, what))) return false;
    await this.unsaved?.forget();
    return true;
  }

  /** Without asking. */
  closeAll(): Promise<void> {
    return this.remove({ pages: [...this.pages], tabs: this.tabs });
  }

  /** For when the frame itself goes: there is nothing to draw any more, and nobody to ask. */
  async end(): Promise<void> {
    const pages = this.pages.splice(0);
    await Promise.all([...pages.map((page) => this.endPage(page)), endAll(this.standalone)]);
  }

  private async mayLose(closing: Closing, what: Leaving): Promise<boolean> {
    const { shownId, tab } = this;
    if (tab && closing.tabs.includes(tab) && !(await this.mayLeave(undefined, true))) return false;
    // Whoever saves a text and closes it at once loses nothing.
    if (lossesOf(closing).texts > 0)
      await this.progress.during("Saving…", textsAreWritten, this.workspace.id);
    const asked = closingQuestion(lossesOf(closing), what);
    if (!asked) return true;
    // Behind the question stands what it is about. "This tab" is the one on the screen.
    const asksAbout = closing.tabs.length > 1 ? closing.tabs.filter(isUnsaved) : closing.tabs;
    const isHidden = asksAbout.length > 0 && !asksAbout.some((each) => each === tab);
    if (isHidden && !(await this.showTab(asksAbout[0]))) return false;
    if ((await ui.confirm(asked.question, asked.accept, "Cancel")) !== asked.accept) return false;
    if (isHidden) {
      // It goes, and the user goes on where he was.
      this.shownId = shownId;
      this.stayAt(tab);
      await this.redraw();
    }
    return true;
  }

  /** A console gets another workspace when the first page of its connection comes, or the last one goes. */
  private stayAt(tab: DocumentTab | undefined): void {
    const workspace = this.workspaces.find(({ tabs }) => tab && tabs.includes(tab));
    if (!workspace || !tab) return;
    this.shownId = workspace.id;
    this.latest.set(workspace.id, tab);
    if (workspace.page?.tabs.includes(tab)) workspace.page.active = tab;
  }

  /** Off the screen first: a component lets go of its document before that ends. */
  private async remove({ pages, tabs }: Closing): Promise<void> {
    const { tab: shown, workspace } = this;
    const next = shown && neighbourOf(workspace.tabs, shown, tabs);
    // What is kept here would never be let go.
    for (const [id, tab] of this.latest) if (tabs.includes(tab)) this.latest.delete(id);
    drop(this.pages, pages);
    drop(this.recent, pages);
    drop(this.standalone, tabs);
    for (const page of pages) this.awaited.delete(page);
    for (const page of this.pages) {
      if (page.active) page.active = neighbourOf(page.tabs, page.active, tabs);
      drop(page.tabs, tabs);
    }
    this.stayAt(next);
    await this.redraw();

    await this.unsaved?.close(tabs);
    for (const page of pages) await this.endPage(page);
    const others = tabs.filter((tab) => !pages.some((page) => page.tabs.includes(tab)));
    await endAll(others);
    for (const { entry } of others) {
      const { id, parent, type } = entry as ConnectionDocumentEntry;
      if (type === EntityType.ShellSession) this.model.removeShellSession(undefined, id);
      else this.model.closeDocument(undefined, { pageId: parent?.id, id });
    }
  }

  /** The session goes last, and goes in any case. */
  private async endPage({ connection, entry, tabs }: ConnectionPage): Promise<void> {
    await endAll(tabs);
    this.model.closeDocument(undefined, { pageId: entry.id });
    await connection.close();
  }
}

const standaloneOrder = [
  EntityType.StandaloneDocument,
  EntityType.SchemaDiagram,
  EntityType.ShellSession,
];

function drop<Item>(list: Item[], gone: readonly Item[]): void {
  const staying = list.filter((item) => !gone.includes(item));
  list.splice(0, list.length, ...staying);
}

async function endAll(tabs: readonly DocumentTab[]): Promise<void> {
  await Promise.allSettled(tabs.map(({ document }) => document.end?.()));
}
