import { Assets } from "../../controls";
import { CdmEntityType } from "../entries/entity-types";

/** The kinds of REST database objects, as the server writes them. */
export enum KaloDbObjectType {
  Table = "TABLE",
  View = "VIEW",
  Procedure = "PROCEDURE",
  Function = "FUNCTION",
  Library = "LIBRARY",
  Script = "SCRIPT",
  Event = "EVENT",
}

/** What one definition of a REST database object describes: a result set, or parameters. */
export enum KaloObjectKind {
  Result = "RESULT",
  Parameters = "PARAMETERS",
}

export enum KaloSdkLanguage {
  TypeScript = "TypeScript",
}

/** What a REST object made from a tree entry becomes. Other entries cannot be published. */
export const dbObjectKaloTypes: ReadonlyMap<CdmEntityType, KaloDbObjectType> = new Map([
  [CdmEntityType.Table, KaloDbObjectType.Table],
  [CdmEntityType.View, KaloDbObjectType.View],
  [CdmEntityType.StoredFunction, KaloDbObjectType.Function],
  [CdmEntityType.StoredProcedure, KaloDbObjectType.Procedure],
  [CdmEntityType.Library, KaloDbObjectType.Library],
]);

/** Other kinds show `Assets.file.defaultIcon`. */
export const kaloDbObjectIcons: ReadonlyMap<KaloDbObjectType, string> = new Map([
  [KaloDbObjectType.Table, Assets.kalo.dbObjectTableIcon],
  [KaloDbObjectType.View, Assets.kalo.dbObjectViewIcon],
  [KaloDbObjectType.Procedure, Assets.kalo.dbObjectProcedureIcon],
  [KaloDbObjectType.Function, Assets.kalo.dbObjectFunctionIcon],
]);
