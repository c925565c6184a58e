import { adminPageIcons, CdmEntityType, cdmEntityIcons, cdmGroupIcons } from "../../app";
import { DBType } from "../../base";
import { Assets } from "../../controls";
import type { AdminPageEntry } from "../connections/tree/administration";
import type { CdmEntry } from "../connections/tree/cdm-entry";
import { ColumnEntry, MemberGroup } from "../connections/tree/schema-objects";
import { restLook } from "./rest-look";
import type { EntryLook } from "./tree-rows";

/** How an entry of the connections' trees looks. */
export function connectionLook(entry: CdmEntry): EntryLook {
  const { db, file } = Assets;
  const { connection, type } = entry;
  const isSqlite = connection?.details.dbType === DBType.Sqlite;
  if (type === CdmEntityType.Connection) {
    return { icon: isSqlite ? db.sqliteConnectionIcon : db.ostraConnectionIcon };
  }
  if (type === CdmEntityType.Schema) {
    const isMarked = entry.caption === connection?.currentSchema;
    const current = isSqlite ? db.sqliteSchemaCurrentIcon : db.ostraSchemaCurrentIcon;
    return {
      icon: isMarked ? current : isSqlite ? db.sqliteSchemaIcon : db.ostraSchemaIcon,
      isMarked,
    };
  }
  if (entry instanceof MemberGroup) {
    const isLoaded = entry.state.initialized && !entry.state.failure;
    return {
      icon: cdmGroupIcons.get(entry.subType) ?? file.defaultIcon,
      detail: isLoaded ? entry.members.length : undefined,
    };
  }
  if (entry instanceof ColumnEntry) {
    if (entry.inPK) return { icon: db.columnPkIcon };
    return { icon: entry.nullable ? db.columnNullableIcon : db.columnNotNullIcon };
  }
  if (CdmEntityType[type].startsWith("Kalo")) return restLook(entry);
  const pageIcon = adminPageIcons.get((entry as AdminPageEntry).pageType);
  return {
    icon: pageIcon ?? cdmEntityIcons.get(type) ?? file.defaultIcon,
    detail: entry.description,
  };
}
