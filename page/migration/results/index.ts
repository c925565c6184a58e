import { MigrationSubStepId } from "../../../protocol/migration-records";
import type { WindowPart } from "../window-part";
import { Completion } from "./completion";
import { PlanPreview } from "./preview";

export const results: WindowPart = {
  views: {
    [MigrationSubStepId.PREVIEW_PLAN]: PlanPreview,
    [MigrationSubStepId.CONGRATS]: Completion,
    [MigrationSubStepId.FINAL_SUMMARY]: () => null,
  },
};
