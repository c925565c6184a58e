import { MigrationSubStepId } from "../../../protocol/migration-records";
import type { WindowPart } from "../window-part";
import { checksWatcher, MigrationChecks } from "./migration-checks";
import { MigrationTypeView } from "./migration-type";

/** The type of the migration, and whether the source is fit for it. */
export const checks: WindowPart = {
  views: {
    [MigrationSubStepId.MIGRATION_TYPE]: MigrationTypeView,
    [MigrationSubStepId.MIGRATION_CHECKS]: MigrationChecks,
  },
  ...checksWatcher,
};
