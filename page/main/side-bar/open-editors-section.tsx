import { type ReactNode, use } from "react";
import {
  adminPageIcons,
  DocumentContext,
  documentIcons,
  EntityType,
  languageIcons,
} from "../../app";
import { DBType } from "../../base";
import { Accordion, Assets, type EditorLanguage, IconGlyph } from "../../controls";
import { requisitions } from "../../messaging";
import type { ConnectionDocumentEntry, ConnectionPageEntry, OpenDocumentEntry } from "../documents";
import { ModelTree } from "./model-tree";
import type { EntryLook } from "./tree-rows";

/** Everything that is open, where no title bar tells it. */
export function OpenEditorsSection(): ReactNode {
  const { documentDataModel: model } = use(DocumentContext)!;
  if (model.roots.length === 0) return <Accordion.Item caption="<no documents>" />;
  return (
    <ModelTree<OpenDocumentEntry>
      model={model}
      roots={() => model.roots}
      lookOf={documentLook}
      onUse={({ id }) => void requisitions.execute("selectDocument", { documentId: id })}
      buttonsOf={({ type }) => (closable.has(type) ? [closeDocument] : [])}
    />
  );
}

const closable: ReadonlySet<EntityType> = new Set([
  EntityType.Notebook,
  EntityType.Script,
  EntityType.AdminPage,
  EntityType.ShellSession,
  EntityType.StandaloneDocument,
]);

const closeDocument = {
  id: "closeDocument",
  title: "Close Document",
  icon: IconGlyph.Close,
  run: async ({ id }: OpenDocumentEntry) => {
    await requisitions.execute("closeDocument", { documentId: id });
    return undefined;
  },
};

function documentLook(entry: OpenDocumentEntry): EntryLook {
  const { db, file } = Assets;
  const { language, pageType } = entry as ConnectionDocumentEntry;
  if (entry.type === EntityType.ConnectionPage) {
    const isSqlite = (entry as ConnectionPageEntry).details.dbType === DBType.Sqlite;
    return { icon: isSqlite ? db.sqliteConnectionIcon : db.ostraConnectionIcon };
  }
  if (entry.type === EntityType.StandaloneDocument && !language) return { icon: IconGlyph.Json };
  const own = adminPageIcons.get(pageType ?? "") ?? languageIcons.get(language as EditorLanguage);
  return { icon: own ?? documentIcons.get(entry.type) ?? file.defaultIcon };
}
