import { Assets, type EditorLanguage, IconGlyph } from "../../controls";
import { CdmEntityType, EntityType } from "./entity-types";

/** Entries without an icon of their own show `Assets.file.defaultIcon`. */
type IconTable<Key> = ReadonlyMap<Key, string | IconGlyph>;

const { db, documents, file, kalo, nimbra, router } = Assets;

export const cdmEntityIcons: IconTable<CdmEntityType> = new Map([
  [CdmEntityType.Schema, db.schemaIcon],
  [CdmEntityType.SchemaGroup, db.schemaIcon],
  [CdmEntityType.Table, db.tableIcon],
  [CdmEntityType.View, db.viewIcon],
  [CdmEntityType.Jdv, db.jdvIcon],
  [CdmEntityType.StoredFunction, db.functionIcon],
  [CdmEntityType.StoredProcedure, db.procedureIcon],
  [CdmEntityType.Library, db.libraryIcon],
  [CdmEntityType.Event, db.eventIcon],
  [CdmEntityType.Trigger, db.triggerIcon],
  [CdmEntityType.Column, db.columnNullableIcon],
  [CdmEntityType.Index, db.indexIcon],
  [CdmEntityType.ForeignKey, db.foreignKeyIcon],
  [CdmEntityType.TableGroup, db.tablesIcon],
  [CdmEntityType.ConnectionGroup, file.folderIcon],
  [CdmEntityType.Admin, documents.adminDashboardIcon],
  [CdmEntityType.KaloRoot, kalo.mainIcon],
  [CdmEntityType.KaloService, kalo.serviceIcon],
  [CdmEntityType.KaloRouterService, kalo.serviceIcon],
  [CdmEntityType.KaloSchema, kalo.schemaIcon],
  [CdmEntityType.KaloContentSet, kalo.contentSetIcon],
  [CdmEntityType.KaloUser, nimbra.profileIcon],
  [CdmEntityType.KaloAuthApp, kalo.authAppIcon],
  [CdmEntityType.KaloServiceAuthApp, kalo.authAppIcon],
  [CdmEntityType.KaloAuthAppGroup, kalo.authAppsIcon],
  [CdmEntityType.KaloContentFile, kalo.contentFileIcon],
  [CdmEntityType.KaloDbObject, kalo.dbObjectIcon],
  [CdmEntityType.KaloRouter, router.routerIcon],
  [CdmEntityType.KaloRouterGroup, router.routersIcon],
]);

/** The icons of table and schema groups, by what they hold. */
export const cdmGroupIcons: IconTable<CdmEntityType> = new Map([
  [CdmEntityType.Table, db.tablesIcon],
  [CdmEntityType.View, db.viewsIcon],
  [CdmEntityType.StoredFunction, db.functionsIcon],
  [CdmEntityType.StoredProcedure, db.proceduresIcon],
  [CdmEntityType.Library, db.librariesIcon],
  [CdmEntityType.Event, db.eventsIcon],
  [CdmEntityType.Trigger, db.triggersIcon],
  [CdmEntityType.Column, db.columnsIcon],
  [CdmEntityType.Index, db.indexesIcon],
  [CdmEntityType.ForeignKey, db.foreignKeysIcon],
]);

export const documentIcons: IconTable<EntityType> = new Map([
  [EntityType.ConnectionPage, db.ostraConnectionIcon],
  [EntityType.Overview, documents.overviewPageIcon],
  [EntityType.Notebook, documents.notebookIcon],
  [EntityType.Script, file.javascriptIcon],
  [EntityType.AdminPage, documents.adminDashboardIcon],
  [EntityType.ShellSessionRoot, documents.sessionIcon],
  [EntityType.ShellSession, documents.sessionIcon],
]);

/** The icons of scripts and standalone documents. */
export const languageIcons: IconTable<EditorLanguage> = new Map<EditorLanguage, string | IconGlyph>(
  [
    ["javascript", file.javascriptIcon],
    ["ostra", file.ostraIcon],
    ["sql", file.sqliteIcon],
    ["python", file.pythonIcon],
    ["vyr", documents.notebookIcon],
    ["typescript", file.typescriptIcon],
    ["json", IconGlyph.Json],
  ],
);
