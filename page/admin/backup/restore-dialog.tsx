import { Component, createRef, type ReactNode } from "react";
import type { BackupContent } from "../../../protocol/backup-records";
import { CheckState } from "../../base";
import { Button, Checkbox, Dialog, Icon, IconGlyph, ProgressIndicator } from "../../controls";
import type { RestorePhase, RestoreRun } from "./restore-run";

interface BackupRestoreFlowProperties {
  run: RestoreRun;
  /** What will be replaced. */
  datadir: string;
  disabled: boolean;
  onClose(): void;
}

const phaseTexts: Readonly<Partial<Record<RestorePhase, string>>> = {
  starting: "Starting ostrabackup…",
  running: "Restoring backup…",
  aborting: "Stopping ostrabackup safely…",
};

/** Asks before a backup replaces the server's data, and shows how that goes. */
export class BackupRestoreFlow extends Component<BackupRestoreFlowProperties> {
  private readonly dialogRef = createRef<Dialog>();
  private readonly outputRef = createRef<HTMLTextAreaElement>();
  private shownOutput = "";

  override componentDidMount(): void {
    const { run } = this.props;
    run.onChange = () => this.forceUpdate();
    this.dialogRef.current?.open({ closeOnEscape: false });
    if (run.isLoadingContent) void run.loadContent();
  }

  override componentDidUpdate(): void {
    const { run } = this.props;
    if (run.phase === "done") this.dialogRef.current?.close(false);
    const { current: output } = this.outputRef;
    if (output && run.output !== this.shownOutput) output.scrollTop = output.scrollHeight;
    this.shownOutput = run.output;
  }

  override componentWillUnmount(): void {
    this.props.run.onChange = () => {};
  }

  override render(): ReactNode {
    const { onClose, run } = this.props;
    return (
      <Dialog
        ref={this.dialogRef}
        className="backupRestoreDialog"
        caption={run.phase === "failed" ? "Restore Backup Failed" : "Restore Backup"}
        disabled={run.isUnderWay}
        content={run.phase === "confirm" ? this.renderQuestion() : this.renderProgress()}
        actions={{ end: this.renderButtons() }}
        onClose={onClose}
      />
    );
  }

  private renderQuestion(): ReactNode {
    const { datadir, run } = this.props;
    const { backup, content, isLoadingContent } = run;
    const known = (value: string | null | undefined) =>
      isLoadingContent ? "Loading…" : value || "--";
    return (
      <>
        <p>
          {content?.partial
            ? "The tables of the following backup will be restored to the data directory shown below: all other tables stay."
            : "The following backup will be restored and replace the data directory shown below."}
        </p>
        <dl className="detailRows">
          <dt>Profile</dt>
          <dd>{backup.profile || "Unknown profile"}</dd>
          <dt>Backup type</dt>
          <dd>{backup.backupType || "Backup"}</dd>
          <dt>Backup timestamp</dt>
          <dd>{backup.time || "Unknown"}</dd>
          <dt>GTID executed</dt>
          <dd>{known(content?.gtidExecuted)}</dd>
          <dt>Binary log position</dt>
          <dd>{known(binaryLogPosition(content))}</dd>
          <dt>Data directory</dt>
          <dd>{datadir}</dd>
        </dl>
        <p>
          {content?.partial
            ? "Ostra must be manually stopped. Do not empty the target data directory."
            : "Ostra must be manually stopped and the target data directory must be empty."}
        </p>
        <div className="statusLine warn">
          <Icon src={IconGlyph.Warning} />
          Changes made after this backup was created will be lost!
        </div>
      </>
    );
  }

  private renderProgress(): ReactNode {
    const { run } = this.props;
    const hasFailed = run.phase === "failed";
    return (
      <>
        <div className={`statusLine ${hasFailed ? "failed" : "info"}`} role="status">
          {hasFailed ? (
            <Icon src={IconGlyph.Error} />
          ) : (
            <ProgressIndicator indicatorWidth={16} indicatorHeight={16} stroke={2} />
          )}
          <span>
            {phaseTexts[run.phase] ??
              (run.failure || "Ostra Ravelin Backup could not restore the selected backup.")}
          </span>
        </div>
        <textarea
          ref={this.outputRef}
          className="vyr input toolOutput"
          aria-label="Ostra Ravelin Backup output"
          rows={14}
          readOnly
          spellCheck={false}
          value={run.output}
        />
        {hasFailed && (
          <Checkbox
            caption="Force restore on retry (may overwrite the target data directory)"
            checkState={run.force ? CheckState.Checked : CheckState.Unchecked}
            onChange={(state) => {
              run.force = state === CheckState.Checked;
              this.forceUpdate();
            }}
          />
        )}
      </>
    );
  }

  private renderButtons() {
    const { disabled, run } = this.props;
    const { isLoadingContent, isUnderWay, phase } = run;
    if (isUnderWay) {
      return [
        <Button
          key="abort"
          caption={phase === "aborting" ? "Aborting…" : "Abort"}
          disabled={phase !== "running"}
          onClick={() => void run.abort()}
        />,
      ];
    }
    const isFirst = phase === "confirm";
    return [
      <Button
        key="restore"
        caption={isFirst ? "Restore" : "Retry"}
        isDefault
        disabled={disabled || (isFirst && isLoadingContent)}
        onClick={() => void run.start()}
      />,
      <Button key="cancel" caption="Cancel" onClick={() => this.dialogRef.current?.close(true)} />,
    ];
  }
}

/** Nothing unless both parts are known. */
function binaryLogPosition(content: BackupContent | undefined): string | undefined {
  const { binlogFile, binlogPosition } = content ?? {};
  return binlogFile && binlogPosition ? `${binlogFile}:${binlogPosition}` : undefined;
}
