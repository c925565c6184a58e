import type { ReactNode } from "react";
import { MigrationCheckStatus } from "../../../protocol/migration-records";
import { AnimatedProgressIndicator, Button } from "../../controls";
import { areRunning, type ChecksData, checkStatusOf, checksProgress } from "./check-state";
import "./checks.css";

export interface MigrationChecksViewProperties {
  data?: ChecksData;
  busy: boolean;
  issues?: ReactNode;
  errors?: ReactNode;
  onAbort(): void;
  onRetry(): void;
}

/** How far the checks of the source are, and what they have found. */
export function MigrationChecksView(props: MigrationChecksViewProperties): ReactNode {
  const { busy, data, errors, issues, onAbort, onRetry } = props;
  const status = checkStatusOf(data);
  const canRetry = [MigrationCheckStatus.ABORTED, MigrationCheckStatus.ERROR].includes(status);
  return (
    <div className="migration-checks-view">
      <ChecksState data={data} status={status} />
      {areRunning(data) && <Button caption="Abort Checks" disabled={busy} onClick={onAbort} />}
      {canRetry && <Button caption="Retry Checks" disabled={busy} onClick={onRetry} />}
      {issues}
      {errors}
    </div>
  );
}

function ChecksState({
  data,
  status,
}: {
  data?: ChecksData;
  status: MigrationCheckStatus;
}): ReactNode {
  const hasIssues = (data?.issues ?? []).length > 0;
  switch (status) {
    case MigrationCheckStatus.PENDING:
      return state("Compatibility and upgrade checks start automatically when this step opens.");
    case MigrationCheckStatus.RUNNING_COMPATIBILITY_CHECKS:
      return state("Running compatibility checks.", <Progress data={data} />);
    case MigrationCheckStatus.RUNNING_UPGRADE_CHECKS:
      return state("Running upgrade checks.", <Progress data={data} />);
    case MigrationCheckStatus.ABORTED:
      return state("Checks were aborted.");
    case MigrationCheckStatus.ERROR:
      return state("Checks failed.");
    case MigrationCheckStatus.DONE:
      if (!hasIssues) return state("No compatibility or upgrade issues were detected.");
      return (
        <div className="migration-checks-state" data-testid="migration-checks-done-with-issues">
          <h4>Compatibility issues were detected in the source database.</h4>
          <h4>
            Review the detected issues below, then click Next to apply the selected resolutions.
          </h4>
        </div>
      );
  }
}

function state(heading: string, content?: ReactNode): ReactNode {
  return (
    <div className="migration-checks-state">
      <h4>{heading}</h4>
      {content}
    </div>
  );
}

function Progress({ data }: { data?: ChecksData }): ReactNode {
  const { percent, text } = checksProgress(data);
  const { currentCheckTitle, detail } = data?.checkProgress ?? {};
  return (
    <>
      <div className="progress">
        Progress: <AnimatedProgressIndicator progress={percent} width={300} active />
        <span>{percent.toFixed(0)}%</span>
        {text && <span>{text}</span>}
      </div>
      {currentCheckTitle && <p className="comment">{currentCheckTitle}</p>}
      {detail && <p className="comment">{detail}</p>}
    </>
  );
}
