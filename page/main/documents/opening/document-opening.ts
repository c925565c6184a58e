import { EntityType } from "../../../app/entries/entity-types";
import { DBType, nextTask, uuid } from "../../../base";
import type {
  ConnectionPage,
  DocumentContent,
  DocumentKind,
  DocumentTab,
  OpenDocument,
  StandalonePlace,
} from "../open-document";
import type { OpenDocumentDataModel, OpenDocumentRequest } from "../open-document-data-model";
import type { ConnectionDocumentEntry, OpenDocumentEntry } from "../open-document-entry";
import type { UnsavedTexts } from "./unsaved-texts";

/** A document to be opened in a page. */
export interface DocumentRequest {
  type: EntityType.Notebook | EntityType.Script | EntityType.AdminPage;
  /** When a document with this id is open, it is taken. */
  id?: string;
  caption?: string;
  /** That it had before, and keeps as long as no other document has it. */
  number?: number;
  /** Of a script; else that of the connection. */
  language?: string;
  /** Of an administration page. */
  pageType?: string;
  content?: DocumentContent;
}

/** What the features can show. */
export interface DocumentKinds {
  readonly documents: readonly DocumentKind[];
  readonly standalone: readonly DocumentKind<StandalonePlace>[];
}

const longText = 1_000_000;

/** Makes documents of all kinds, and hears when one looks different from before. */
export class DocumentOpening {
  private count = 0;
  private readonly looks = new WeakMap<DocumentTab, string>();

  constructor(
    private readonly kinds: DocumentKinds,
    private readonly model: OpenDocumentDataModel,
    private readonly onNews: () => unknown,
    private readonly unsaved?: UnsavedTexts,
  ) {}

  /** Administration pages are told apart by their page type. */
  canOpen(type: EntityType, pageType?: string): boolean {
    return this.kindOf(type, pageType) !== undefined;
  }

  /** Without a page. */
  canOpenAlone(type: EntityType): boolean {
    return this.kindAlone(type) !== undefined;
  }

  opensFiles(type: EntityType): boolean {
    return this.kindOf(type)?.opensFiles === true;
  }

  async inPage(page: ConnectionPage, request: DocumentRequest): Promise<DocumentTab> {
    const { content, id = uuid(), pageType, type } = request;
    const kind = this.kindOf(type, pageType);
    if (!kind) throw new Error("This version cannot show such a document.");
    const { details } = page.connection;
    const sql = details.dbType === DBType.Sqlite ? "sql" : "ostra";
    const { caption = this.newCaption(type), language = sql } = request;
    const parameters = { pageId: page.entry.id, id, caption, connection: details };
    const entry = this.model.openDocument(undefined, {
      type,
      parameters: { ...parameters, language, pageType },
    } as OpenDocumentRequest) as ConnectionDocumentEntry;
    try {
      return await this.follow({ entry, number: request.number }, page, async (changed) => {
        const document = await kind.open({ entry, page, changed, content });
        // To read all of a dump takes long enough for once. It is drawn in a moment of its own.
        if ((content?.text.length ?? 0) > longText) await nextTask();
        return document;
      });
    } catch (error) {
      this.model.withdrawDocument(entry);
      throw error;
    }
  }

  /** What needs no page. Its entry stands in the tree of open documents already. */
  alone(
    entry: OpenDocumentEntry,
    {
      content,
      ...tab
    }: Pick<DocumentTab, "connection" | "workspaceId"> & {
      content?: DocumentContent;
    },
  ): Promise<DocumentTab> {
    const kind = this.kindAlone(entry.type);
    if (!kind) throw new Error("This version cannot show such a document.");
    return this.follow({ entry, ...tab }, undefined, (changed) =>
      kind.open({ entry, changed, content }),
    );
  }

  private kindOf(type: EntityType, pageType?: string): DocumentKind | undefined {
    return this.kinds.documents.find((kind) => kind.type === type && kind.pageType === pageType);
  }

  private kindAlone(type: EntityType): DocumentKind<StandalonePlace> | undefined {
    return this.kinds.standalone.find((kind) => kind.type === type);
  }

  private newCaption(type: EntityType): string {
    return `${type === EntityType.Notebook ? "DB Notebook" : "Script"} ${++this.count}`;
  }

  /** Documents call at every key; hardly any changes what the frame shows. */
  private async follow(
    tab: Omit<DocumentTab, "document" | "changed">,
    page: ConnectionPage | undefined,
    open: (changed: () => void) => Promise<OpenDocument>,
  ): Promise<DocumentTab> {
    let opened: DocumentTab | undefined;
    const changed = () => {
      if (!opened) return;
      if (page) this.unsaved?.note(opened, page);
      const look = lookOf(opened, page);
      if (look === this.looks.get(opened)) return;
      this.looks.set(opened, look);
      const { isBusy } = opened.document.status ?? {};
      opened.busySince = isBusy ? (opened.busySince ?? Date.now()) : undefined;
      this.onNews();
    };
    opened = { ...tab, changed, document: await open(changed) };
    this.looks.set(opened, lookOf(opened, page));
    return opened;
  }
}

/** All that tab, title bar, menus and trees show of a document and its session. */
function lookOf({ document, entry }: DocumentTab, page?: ConnectionPage): string {
  const { file, history, requests, status } = document;
  const { autoCommit, isLost, isUncommitted } = page?.work ?? {};
  return JSON.stringify([
    [entry.caption, file?.fileName, status],
    [autoCommit, isLost, isUncommitted],
    [page?.connection.currentSchema, page?.connection.isOffline, page?.connection.isOpen],
    [history?.canGoBack, history?.canGoForward, Object.keys(requests ?? {})],
  ]);
}
