// Not from the index of the folder: that needs a page, and these rules are tested without one.
import { EntityType } from "../../app/entries/entity-types";
import { DBType, ui, uuid } from "../../base";
import type { ConnectionEntryImpl } from "../connections/tree/connection-entry";
import { PageWork } from "../workspaces/page-work";
import type { ConnectionPage, DocumentKind, DocumentTab } from "./open-document";
import type { OpenDocumentDataModel } from "./open-document-data-model";
import type { ConnectionDocumentEntry } from "./open-document-entry";

/** Everything open in the window, and which of it is shown. */
export class Workplace {
  readonly pages: ConnectionPage[] = [];
  /** None: the home screen. */
  page?: ConnectionPage;

  constructor(
    private readonly kinds: readonly DocumentKind[],
    private readonly model: OpenDocumentDataModel,
    /** Resolves when the screen shows what is here. */
    private readonly redraw: () => Promise<void>,
  ) {}

  /** Takes over an open connection, and ends it when its documents cannot be shown. */
  async openPage(connection: ConnectionEntryImpl, types: readonly EntityType[]): Promise<void> {
    const entry = this.model.addConnectionWorkspace(undefined, connection.details, uuid());
    const work = new PageWork(connection);
    const page = { entry, connection, work, isService: false, tabs: [], remembered: {} };
    try {
      for (const type of types) await this.openDocument(page, type);
    } catch (error) {
      await this.endPage(page);
      throw error;
    }
    this.pages.push(page);
    await this.select(page, page.tabs[0]);
  }

  async openDocument(page: ConnectionPage, type: EntityType): Promise<DocumentTab> {
    const kind = this.kinds.find((each) => each.type === type);
    if (!kind) throw new Error("This version cannot show such a document.");
    const { connection } = page;
    const isScript = type === EntityType.Script;
    const entry = this.model.openDocument(undefined, {
      type: type as EntityType.Script,
      parameters: {
        pageId: page.entry.id,
        id: uuid(),
        caption: isScript ? "Untitled.sql" : "Untitled.ostra-notebook",
        connection: connection.details,
        language: connection.details.dbType === DBType.Sqlite ? "sql" : "ostra",
      },
    }) as ConnectionDocumentEntry;
    const changed = () => this.noteStatus(tab);
    const document = await kind.open({ entry, page, changed });
    const tab: DocumentTab = { entry, document, status: document.status };
    page.tabs.push(tab);
    return tab;
  }

  /** False when the document that is shown must not be left. */
  async select(page?: ConnectionPage, tab = page?.active): Promise<boolean> {
    const shown = this.page?.active;
    if (shown && shown !== tab && !(await this.mayLeave(shown))) return false;
    this.page = page;
    if (page) page.active = tab;
    await this.redraw();
    return true;
  }

  async canCloseTab(tab: DocumentTab): Promise<boolean> {
    if (tab === this.page?.active && !(await this.mayLeave(tab))) return false;
    return !tab.document.status?.isDirty || (await confirmDiscard());
  }

  /** Closes a tab without asking, and the connection with its last one. */
  async closeTab(page: ConnectionPage, tab: DocumentTab): Promise<void> {
    const index = page.tabs.indexOf(tab);
    if (index < 0) return;
    if (page.tabs.length === 1) return this.removePage(page);
    page.tabs.splice(index, 1);
    if (page.active === tab) page.active = page.tabs[Math.max(index - 1, 0)];
    // The component lets go of the document before that ends.
    await this.redraw();
    await tab.document.end?.();
    this.model.closeDocument(undefined, { pageId: page.entry.id, id: tab.entry.id });
  }

  async closePage(page: ConnectionPage): Promise<void> {
    for (const tab of page.tabs) if (!(await this.canCloseTab(tab))) return;
    await this.removePage(page);
  }

  /** For when the frame itself goes: there is nothing to draw any more, and nobody to ask. */
  async end(): Promise<void> {
    await Promise.all(this.pages.splice(0).map((page) => this.endPage(page)));
  }

  private async removePage(page: ConnectionPage): Promise<void> {
    const index = this.pages.indexOf(page);
    if (index < 0) return;
    this.pages.splice(index, 1);
    if (this.page === page) this.page = undefined;
    await this.redraw();
    await this.endPage(page);
  }

  /** The session goes last, and goes in any case. */
  private async endPage({ connection, entry, tabs }: ConnectionPage): Promise<void> {
    await Promise.allSettled(tabs.map(({ document }) => document.end?.()));
    this.model.closeDocument(undefined, { pageId: entry.id });
    await connection.close();
  }

  get hasUnsavedDocuments(): boolean {
    return this.pages.some(({ tabs }) => tabs.some(({ document }) => document.status?.isDirty));
  }

  private async mayLeave({ document }: DocumentTab): Promise<boolean> {
    return (await document.mayLeave?.()) ?? true;
  }

  /** Documents call at every key; hardly any changes what the frame shows. */
  private noteStatus(tab: DocumentTab): void {
    const { status } = tab.document;
    if (JSON.stringify(status) === JSON.stringify(tab.status)) return;
    tab.status = status;
    void this.redraw();
  }
}

async function confirmDiscard(): Promise<boolean> {
  const question = "This tab has unsaved changes. Do you want to discard them and close the tab?";
  return (await ui.confirm(question, "Discard", "Cancel")) === "Discard";
}
