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

/** What a REST object made from a tree entry becomes. Other entries cannot be published. */
export const dbObjectKaloTypes: ReadonlyMap<CdmEntityType, KaloDbObjectType> = new Map([
  [CdmEntityType.Table, KaloDbObjectType.Table],
  [CdmEntityType.View, KaloDbObjectType.View],
  [CdmEntityType.StoredFunction, KaloDbObjectType.Function],
  [CdmEntityType.StoredProcedure, KaloDbObjectType.Procedure],
  [CdmEntityType.Library, KaloDbObjectType.Library],
]);
