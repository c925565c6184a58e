import { type ReactNode, use } from "react";
import {
  adminPageIcons,
  DocumentContext,
  documentIcons,
  EntityType,
  languageIcons,
} from "../../app";
import type { MenuEntry } from "../../app/commands/command-menu";
import { type Command, offered } from "../../app/commands/commands";
import { DBType } from "../../base";
import { Accordion, Assets, type EditorLanguage, IconGlyph } from "../../controls";
import { requisitions } from "../../messaging";
import type { ConnectionDocumentEntry, ConnectionPageEntry, OpenDocumentEntry } from "../documents";
import type { PageCommands, SectionProperties } from "../feature";
import { ModelTree } from "./model-tree";
import type { EntryLook } from "./tree-rows";

/** Everything that is open, where no title bar tells it. */
export function OpenEditorsSection({ pageCommands, shownDocument }: SectionProperties): ReactNode {
  const { documentDataModel: model } = use(DocumentContext)!;
  if (model.roots.length === 0) return <Accordion.Item caption="<no documents>" />;
  return (
    <ModelTree<OpenDocumentEntry>
      model={model}
      roots={() => model.roots}
      current={shownDocument ?? model.roots[0].id}
      lookOf={documentLook}
      onUse={({ id }) => requisitions.execute("selectDocument", { documentId: id })}
      menuOf={(entry) => menuOf(entry, pageCommands)}
      buttonsOf={(entry) => buttonsOf(entry, pageCommands)}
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

const newScriptTitle = (entry: OpenDocumentEntry) =>
  isSqlite(entry) ? "New Sqlite Script" : "New Ostra Script";

function menuOf(
  entry: OpenDocumentEntry,
  commands: PageCommands,
): readonly MenuEntry<OpenDocumentEntry>[] {
  if (entry.type !== EntityType.ConnectionPage) return [];
  return [
    offered(commands, newScriptTitle(entry), "vyr.addScript"),
    offered(commands, "New JavaScript Script", "vyr.newScriptJs"),
    offered(commands, "New TypeScript Script", "vyr.newScriptTs"),
    "-",
    offered(commands, "Load SQL Script from Disk", "vyr.loadScriptFromDisk"),
    "-",
    offered(
      commands,
      "Open New Ostra Shell Console for this Connection",
      "vyr.newSessionUsingConnection",
    ),
  ];
}

function buttonsOf(
  entry: OpenDocumentEntry,
  commands: PageCommands,
): readonly Command<OpenDocumentEntry>[] {
  if (closable.has(entry.type)) {
    return [offered(commands, "Close Document", "closeDocument", IconGlyph.Close)];
  }
  if (entry.type !== EntityType.ConnectionPage) return [];
  const { misc, toolbar } = Assets;
  return [
    offered(commands, newScriptTitle(entry), "vyr.addScript", misc.newScriptIcon),
    offered(
      commands,
      "Load SQL Script from Disk...",
      "vyr.loadScriptFromDisk",
      toolbar.loadScriptIcon,
    ),
  ];
}

const isSqlite = (entry: OpenDocumentEntry) =>
  (entry as ConnectionPageEntry).details.dbType === DBType.Sqlite;

function documentLook(entry: OpenDocumentEntry): EntryLook {
  const { db, file } = Assets;
  const { language, pageType } = entry as ConnectionDocumentEntry;
  if (entry.type === EntityType.ConnectionPage) {
    return { icon: isSqlite(entry) ? db.sqliteConnectionIcon : db.ostraConnectionIcon };
  }
  if (entry.type === EntityType.StandaloneDocument && !language) return { icon: IconGlyph.Json };
  const own = adminPageIcons.get(pageType ?? "") ?? languageIcons.get(language as EditorLanguage);
  return { icon: own ?? documentIcons.get(entry.type) ?? file.defaultIcon };
}
