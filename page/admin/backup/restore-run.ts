import type {
  BackupActivity,
  BackupContent,
  BackupStatus,
  RestoreProgress,
  RestoreResult,
} from "../../../protocol/backup-records";
import { poll } from "../../app/tasks/tasks";
import { errorText, ui, uuid } from "../../base";
import { ShellInterface } from "../../messaging";

export type RestorePhase = "confirm" | "starting" | "running" | "aborting" | "failed" | "done";

/** The restore of one backup, from the question to its end. It goes on while nobody looks. */
export class RestoreRun {
  phase: RestorePhase = "confirm";
  /** What the tool has said so far. */
  output = "";
  failure = "";
  /** The next attempt may overwrite what lies in the data directory. */
  force = false;
  content?: BackupContent;
  isLoadingContent = true;
  /** Told whenever something is different. */
  onChange = (): void => {};

  private operationId = "";

  constructor(
    readonly backup: BackupActivity,
    private readonly home: string,
    private readonly onRestored: (status: BackupStatus) => void,
    private readonly tolm = ShellInterface.tolm,
  ) {}

  /** True while the data directory is being written. */
  get isUnderWay(): boolean {
    return ["starting", "running", "aborting"].includes(this.phase);
  }

  /** What the user decides by. Without it, the backup can be restored all the same. */
  async loadContent(): Promise<void> {
    try {
      this.content = await this.tolm.readBackupContent(this.home, this.id);
    } catch (error) {
      console.error(error);
    }
    this.change({ isLoadingContent: false });
  }

  async start(): Promise<void> {
    if (this.isUnderWay) return;
    this.operationId = `restore-${uuid()}`;
    this.change({ phase: "starting", output: "", failure: "" });
    const progress = poll(0.5, this.readProgress);
    try {
      const result: RestoreResult = await this.tolm.restoreBackup(
        this.home,
        this.id,
        this.operationId,
        this.force,
      );
      progress.end();
      this.takeResult(result);
    } catch (error) {
      progress.end();
      // The restore can have ended well before its answer was lost.
      const failure = `${errorText(error)} Recent Activity shows whether the backup was restored.`;
      this.change({ phase: "failed", failure, output: this.output || failure });
    }
  }

  /** Asks for the end. Whether and how it comes is told by the restore itself. */
  async abort(): Promise<void> {
    if (this.phase !== "running") return;
    this.change({ phase: "aborting" });
    try {
      const { output } = await this.tolm.abortBackupRestore(this.home, this.operationId);
      this.addOutput(output);
    } catch (error) {
      // It may have ended by itself.
      if (this.isUnderWay) this.change({ phase: "running" });
      void ui.showErrorMessage(`Cannot abort restore: ${errorText(error)}`);
    }
  }

  private get id(): string {
    return this.backup.activityId ?? "";
  }

  private readonly readProgress = async (signal: AbortSignal): Promise<void> => {
    // The next reading may do better.
    const progress: RestoreProgress | undefined = await this.tolm
      .getRestoreProgress(this.home, this.operationId)
      .catch(() => undefined);
    if (signal.aborted || !progress) return;
    this.addOutput(progress.output);
    if (progress.state === "running" && this.phase === "starting")
      this.change({ phase: "running" });
  };

  /** All there is each time. A late answer has less of it. */
  private addOutput(output: string | undefined): void {
    if (output && output.length > this.output.length) this.change({ output });
  }

  private takeResult({ message, output, status, succeeded }: RestoreResult): void {
    if (succeeded && status) {
      this.onRestored(status);
      this.change({ phase: "done" });
      void ui.showInformationMessage("Backup restore completed.");
      return;
    }
    const failure = succeeded ? "Restore completed without refreshed status." : (message ?? "");
    this.change({ phase: "failed", failure, output: output || this.output || failure });
  }

  private change(
    part: Partial<Pick<RestoreRun, "phase" | "output" | "failure" | "force" | "isLoadingContent">>,
  ): void {
    Object.assign(this, part);
    this.onChange();
  }
}
