import type { ReactNode } from "react";
import {
  MigrationSubStepId,
  type MigrationWorkStage,
  MigrationWorkStatus,
} from "../../../protocol/migration-records";
import { CopyButton, ProgressIndicator } from "../../controls";
import type { SubStep } from "../plan/step-tree";
import { Markup } from "../window/markup";
import type { SubStepViewProperties } from "../window-part";
import { WorkProgressView } from "./progress-view";
import "./work-step.css";

/** What a sub-step without a view of its own shows: what it does, and how it gets on. */
export function WorkStep({ state, subStep }: SubStepViewProperties): ReactNode {
  const { help, id, output, type, workStage } = subStep;
  if (type === "progress" || type === "progress-precise") {
    const hasLog = id === MigrationSubStepId.DUMP || id === MigrationSubStepId.LOAD;
    return (
      <WorkProgressView
        help={help}
        type={type}
        workStage={workStage}
        active={state.migrationInProgress}
        output={hasLog ? (output?.lines ?? []) : undefined}
      />
    );
  }
  if (workStage?.status !== MigrationWorkStatus.IN_PROGRESS) {
    return (
      <>
        <Markup className="comment" text={help} />
        {workStage?.message}
        {workStage?.errors?.map((error) => (
          <p key={error} className="stage-error">
            {error}
          </p>
        ))}
      </>
    );
  }
  if (type === "monitor_channel") return <MonitorChannel subStep={subStep} />;
  if (type === "ssh-tunnel") return <SshTunnel subStep={subStep} />;
  return (
    <>
      <Markup className="comment" text={help} />
      <BusyBar {...workStage} />
    </>
  );
}

function BusyBar({ message }: MigrationWorkStage): ReactNode {
  return (
    <div className="progress-wrapper static">
      <ProgressIndicator linear backgroundOpacity={0.95} indicatorWidth={40} indicatorHeight={7} />
      <span>{message}</span>
    </div>
  );
}

/** How far the target is behind its source. */
function MonitorChannel({ subStep }: { subStep: SubStep }): ReactNode {
  const { help, workStage } = subStep;
  if (!workStage) return null;
  const { details, gtidBacklogSize = 0, status } = workStage.info ?? {};
  const backlog = gtidBacklogSize > 0 ? `${gtidBacklogSize} transactions behind` : "caught up";
  return (
    <>
      <Markup className="comment" text={help} />
      <BusyBar {...workStage} />
      <p>Replication Backlog: {backlog}</p>
      <p>Channel Status: {status}</p>
      <p>{details}</p>
    </>
  );
}

function SshTunnel({ subStep }: { subStep: SubStep }): ReactNode {
  const { help, workStage } = subStep;
  if (!workStage) return null;
  const { command } = workStage.info ?? {};
  return (
    <>
      <Markup className="comment" text={help} />
      {command && (
        <>
          <p>
            Please start a SSH tunnel by executing the following command on a host that can connect
            to both the source Ostra server and the jump host:
          </p>
          <CodeBox text={command} />
          <p>
            You may have to copy the SSH key if you open the tunnel from a host other than where you
            are running this tool. The migration process will continue once it can connect to the
            source Ostra server through the tunnel.
          </p>
        </>
      )}
      <p>Waiting for SSH tunnel...</p>
      <BusyBar {...workStage} />
    </>
  );
}

/** A text to be used elsewhere. */
export function CodeBox({ text }: { text: string }): ReactNode {
  return (
    <div className="finalize-info">
      <code>{text}</code>
      <CopyButton value={text} focusOnClick={false} tabIndex={-1} />
    </div>
  );
}
