import { dbObjectEntryTypes } from "../../app/entries/entity-types";
import { requisitions } from "../../messaging";
import type { CdmEntry } from "../connections/tree/cdm-entry";

declare module "../../messaging/hub-events" {
  interface HubEvents {
    /** An entry of a tree was clicked twice; editors insert its name. */
    connectionItemDefaultAction: CdmEntry;
  }
}

/** What only groups others has no name that a script could use. */
export function insertName(entry: CdmEntry): void {
  if (!dbObjectEntryTypes.has(entry.type)) return;
  void requisitions.execute("connectionItemDefaultAction", entry);
}
