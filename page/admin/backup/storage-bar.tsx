import type { ReactNode } from "react";
import type { BackupStatus } from "../../../protocol/backup-records";
import { Figure } from "../../app/admin-pages/page-frame";

/** The parts of a disk in percent. What is there shows, however small it is. */
function storageParts(
  backups: number | null | undefined,
  other: number | null | undefined,
): Record<"backups" | "other" | "available", number> {
  const shown = (percent: number | null | undefined, most: number) =>
    percent && percent > 0 ? Math.min(Math.max(Math.round(percent), 1), most) : 0;
  const otherPart = shown(other, 100);
  const backupPart = shown(backups, 100 - otherPart);
  return { backups: backupPart, other: otherPart, available: 100 - otherPart - backupPart };
}

/** What the backups take of their disk, and what is left. */
export function StorageFigure({ status }: { status: BackupStatus }): ReactNode {
  const { spaceAvailable, spaceOtherUsedPercent, spaceUsed, spaceUsedPercent } = status;
  const isKnown = (spaceUsedPercent ?? spaceOtherUsedPercent ?? undefined) !== undefined;
  const parts = Object.entries(storageParts(spaceUsedPercent, spaceOtherUsedPercent));
  return (
    <dl className="figureGroup storageFigure">
      <dt>
        Storage
        {isKnown &&
          parts.map(([name]) => (
            <span key={name} className={`legend ${name}`}>
              {name}
            </span>
          ))}
      </dt>
      <dd>
        <Figure
          value={`${spaceUsed || "Unknown"} used for backups – ${spaceAvailable || "Unknown"} free`}
        />
        {isKnown && (
          <span className="storageBar">
            {parts.map(([name, percent]) => (
              <span key={name} className={name} style={{ width: `${percent}%` }} />
            ))}
          </span>
        )}
      </dd>
    </dl>
  );
}
