import type { ReactNode } from "react";
import type { BackupContent } from "../../../protocol/backup-records";
import { Icon, IconGlyph } from "../../controls";
import { BackupWarnings } from "./log-view";

/** What a backup holds. */
export function BackupContentViewer({ content }: { content?: BackupContent }): ReactNode {
  if (!content) return <p>No backup content loaded.</p>;
  const { binlogFile, binlogPosition, gtidExecuted, restoreChain = [] } = content;
  const groups = (content.fileGroups ?? []).filter(
    ({ category }) => category !== "Backup metadata",
  );
  return (
    <div className="backupContent">
      <BackupWarnings warnings={content.warnings} />
      <dl className="detailRows">
        <dt>Backup type</dt>
        <dd>{content.backupScope || "--"}</dd>
        <dt>Server version at backup</dt>
        <dd>{content.ostraVersion || "--"}</dd>
        <dt>Start time</dt>
        <dd>{content.startTime || "--"}</dd>
        <dt>End time</dt>
        <dd>{content.endTime || "--"}</dd>
        <dt>Redo logs applied</dt>
        <dd>{content.applyLogDone ? "Yes" : "No (pending)"}</dd>
        <dt>Binary log position</dt>
        <dd>{[binlogFile, binlogPosition].filter(Boolean).join(":") || "--"}</dd>
        {typeof gtidExecuted === "string" && (
          <>
            <dt>GTID executed</dt>
            <dd>{gtidExecuted}</dd>
          </>
        )}
      </dl>
      <Section title={`Restore chain (${restoreChain.length})`} isOpen>
        <table>
          <thead>
            <tr>
              <th>Backup folder name</th>
              <th>Type</th>
              <th>Timestamp</th>
            </tr>
          </thead>
          <tbody>
            {restoreChain.map(({ name, timestamp, type }) => (
              <tr key={name}>
                <td>{name}</td>
                <td>{type || "--"}</td>
                <td>{timestamp || "--"}</td>
              </tr>
            ))}
          </tbody>
        </table>
      </Section>
      {groups.map(({ category, description, fileCount, files = [] }) => (
        <Section
          key={category}
          title={`${category} (${fileCount === 1 ? "1 file" : `${fileCount} files`})`}
        >
          {description && <p>{description}</p>}
          <pre>{files.join("\n")}</pre>
        </Section>
      ))}
      {groups.length === 0 && <p>No file summary was found for this backup.</p>}
    </div>
  );
}

/** One of them is open at a time: they share a name. */
function Section(properties: { title: string; isOpen?: boolean; children: ReactNode }): ReactNode {
  const { children, isOpen, title } = properties;
  return (
    <details name="backupContent" open={isOpen}>
      <summary>
        <Icon className="closed" src={IconGlyph.ChevronRight} />
        <Icon className="open" src={IconGlyph.ChevronDown} />
        {title}
      </summary>
      {children}
    </details>
  );
}
