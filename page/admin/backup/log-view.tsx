import type { ReactNode } from "react";
import type { BackupLog } from "../../../protocol/backup-records";
import { Icon, IconGlyph } from "../../controls";

/** What there is to heed, a line each. */
export function BackupWarnings({ warnings = [] }: { warnings?: readonly string[] }): ReactNode {
  return warnings.map((warning, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: warnings may repeat, and stay in place
    <div key={index} className="statusLine warn" role="status">
      <Icon src={IconGlyph.Warning} />
      <span>{warning}</span>
    </div>
  ));
}

/** A log of the backup tool. */
export function EmbeddedLogViewer({ content, displayName, warnings }: BackupLog): ReactNode {
  return (
    <div className="backupLog">
      <BackupWarnings warnings={warnings} />
      {displayName && <b>{displayName}</b>}
      {content ? <pre>{content}</pre> : <p>No log content.</p>}
    </div>
  );
}
