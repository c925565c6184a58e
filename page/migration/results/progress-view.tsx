import type { ReactNode } from "react";
import { type MigrationWorkStage, MigrationWorkStatus } from "../../../protocol/migration-records";
import { AnimatedProgressIndicator } from "../../controls";
import { Markup } from "../window/markup";
import { LogBox } from "./log-box";
import { percentDone, timeLeft } from "./progress";

interface WorkProgressProperties {
  help: string;
  type: string;
  workStage?: MigrationWorkStage;
  /** A migration goes on in this window. */
  active: boolean;
  /** The lines of the task's log, for tasks that have one. */
  output?: readonly string[];
}

/** How far a stage is whose work can be counted. */
export function WorkProgressView(properties: WorkProgressProperties): ReactNode {
  const { active, help, output, type, workStage } = properties;
  if (!workStage) return null;
  const { errors, eta, logItems, message, status } = workStage;
  const percent = percentDone(workStage);
  const isRunning = status === MigrationWorkStatus.IN_PROGRESS;
  return (
    <div className="work-progress">
      <Markup className="comment" text={help} />
      <div className={`progress-wrapper ${active && isRunning ? "animated" : "static"}`}>
        <span>Progress:</span>
        <AnimatedProgressIndicator progress={percent} width={300} active={isRunning} />
        <span className="percent">{percent.toFixed(type === "progress-precise" ? 2 : 0)}%</span>
        <span className="time-left">{timeLeft(eta)}</span>
      </div>
      {message && <p>{message}</p>}
      {errors?.map((error) => (
        <p key={error} className="stage-error">
          {error}
        </p>
      ))}
      {output && (
        <LogBox
          title="Task Output"
          height={400}
          collapsedText={`${logItems} lines`}
          lines={output}
        />
      )}
    </div>
  );
}
