import type { ReactNode } from "react";
import { MigrationSubStepStatus, MigrationWorkStatus } from "../../../protocol/migration-records";
import { Icon, IconGlyph, ProgressIndicator } from "../../controls";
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

interface MigrationStatusProperties {
  status: MigrationSubStepStatus;
  /** Whether the work has this stage at all. */
  enabled?: boolean;
  /** The sub-step is done by the backend, not by the user. */
  work: boolean;
}

/** The mark before a sub-step's caption in the tiles. */
export function MigrationStatus({ enabled, status, work }: MigrationStatusProperties): ReactNode {
  if (enabled === false) return " – ";
  switch (status) {
    case MigrationSubStepStatus.IN_PROGRESS:
      return work ? <Spinner /> : <span className="status checkmark"> ▸ </span>;
    case MigrationSubStepStatus.FINISHED:
      return <span className="status checkmark"> ✓ </span>;
    case MigrationSubStepStatus.ERROR:
      return <span className="status error"> ❗ </span>;
    default:
      return " ‧ ";
  }
}

/** Says in a small place that something goes on. */
export function Spinner({ size = 12 }: { size?: number }): ReactNode {
  return <ProgressIndicator indicatorWidth={size} indicatorHeight={size} stroke={2} />;
}
