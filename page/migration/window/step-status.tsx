import type { ReactNode } from "react";
import { MigrationWorkStatus } from "../../../protocol/migration-records";
import { Icon, IconGlyph } from "../../controls";
import type { SubStep } from "../plan/step-tree";

const workIcons: Record<MigrationWorkStatus, [glyph: IconGlyph, className: string] | undefined> = {
  [MigrationWorkStatus.ERROR]: [IconGlyph.Error, "icon-failed"],
  [MigrationWorkStatus.ABORTED]: [IconGlyph.DebugBreakpoint, "icon-aborted"],
  [MigrationWorkStatus.FINISHED]: [IconGlyph.Check, "icon-finished"],
  [MigrationWorkStatus.IN_PROGRESS]: [IconGlyph.Gear, "icon-loading"],
  [MigrationWorkStatus.NOT_STARTED]: [IconGlyph.Dash, "icon-waiting"],
  [MigrationWorkStatus.READY]: undefined,
};

/** Tells how far a stage of the work is, beside its caption. */
export function WorkStageIcon({ workStage }: Pick<SubStep, "workStage">): ReactNode {
  const [glyph, className] = (workStage && workIcons[workStage.status]) ?? [];
  return glyph && <Icon src={glyph} className={className} />;
}
