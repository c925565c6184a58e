/*
 * Registers the schema selection as the view of its sub-step and gives the window's state one
 * filter model, built on the client.
 */
import { MigrationSubStepId } from "../../../protocol/migration-records";
import type { WindowPart } from "../window-part";
import { MigrationFilterInfo } from "./filter-info";
import { SchemaSelectionView } from "./schema-selection";

/** What to leave out of the migration. */
export const schemas: WindowPart = {
  views: { [MigrationSubStepId.SCHEMA_SELECTION]: SchemaSelectionView },
  initialState: ({ client }) => ({ filterInfo: new MigrationFilterInfo(client) }),
};
