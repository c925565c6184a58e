import { Component, createRef, type ReactNode } from "react";
import type { BackupProfileEntry, BackupStatus } from "../../../protocol/backup-records";
import { errorText, ui } from "../../base";
import { Button, Dialog } from "../../controls";
import { ShellInterface } from "../../messaging";
import { type BackupProfileDraft, type JobMode, jobDraft, jobRecord } from "./job-draft";
import { BackupProfileEditor } from "./job-editor";
import { type JobTab, jobProblem } from "./job-rules";
import { scheduleChanged } from "./schedules";

/** A job as it was opened for editing, or the template of a new one. */
export interface OpenedJob {
  mode: JobMode;
  profile: BackupProfileEntry;
  draft: BackupProfileDraft;
}

/** Resolves with nothing for a job that cannot be edited. The user knows why then. */
export function openJob(
  mode: JobMode,
  profile: BackupProfileEntry | null | undefined,
): OpenedJob | undefined {
  if (!profile) {
    void ui.showErrorMessage("Backup profile defaults are not available yet.");
    return undefined;
  }
  try {
    const draft = jobDraft(profile, mode);
    const { legacyPartialBackupConversionMessage, legacyPartialBackupConverted } = profile;
    if (mode === "edit" && legacyPartialBackupConverted && legacyPartialBackupConversionMessage) {
      void ui.showInformationMessage(legacyPartialBackupConversionMessage);
    }
    return { mode, profile, draft };
  } catch (error) {
    void ui.showErrorMessage(errorText(error));
    return undefined;
  }
}

interface JobDialogProperties {
  opened: OpenedJob;
  home: string;
  moduleSessionId: string | undefined;
  /** What the record says of the server besides the job. */
  server: Parameters<typeof jobRecord>[1];
  disabled: boolean;
  onSaved(status: BackupStatus, label: string): void;
  onClose(): void;
}

interface JobDialogState {
  draft: BackupProfileDraft;
  activeTab: JobTab;
  isSaving: boolean;
}

/** Makes or changes a job. Open as long as it is there. */
export class JobDialog extends Component<JobDialogProperties, JobDialogState> {
  override state: JobDialogState = {
    draft: this.props.opened.draft,
    activeTab: "contents",
    isSaving: false,
  };

  private readonly dialogRef = createRef<Dialog>();

  override componentDidMount(): void {
    this.dialogRef.current?.open();
  }

  override render(): ReactNode {
    const { disabled, home, onClose, opened } = this.props;
    const { activeTab, draft, isSaving } = this.state;
    return (
      <Dialog
        ref={this.dialogRef}
        className="jobDialog"
        caption={opened.mode === "new" ? "New Backup Job" : "Configure Backup Job"}
        disabled={isSaving}
        content={
          <BackupProfileEditor
            activeTab={activeTab}
            backupHomePath={home}
            draft={draft}
            onChange={(part) => this.setState((state) => ({ draft: { ...state.draft, ...part } }))}
            onTabChange={(tab) => this.setState({ activeTab: tab })}
            onConfirm={() => void this.save()}
          />
        }
        actions={{
          end: [
            <Button
              key="save"
              caption={isSaving ? "Saving" : "Save"}
              isDefault
              disabled={disabled || isSaving}
              onClick={() => void this.save()}
            />,
            <Button
              key="cancel"
              caption="Cancel"
              disabled={isSaving}
              onClick={() => this.dialogRef.current?.close(true)}
            />,
          ],
        }}
        onClose={onClose}
      />
    );
  }

  private async save(): Promise<void> {
    const { disabled, home, moduleSessionId, onSaved, opened, server } = this.props;
    const { draft, isSaving } = this.state;
    if (disabled || isSaving) return;
    const problem = jobProblem(home, draft);
    if (problem) {
      if (problem.tab) this.setState({ activeTab: problem.tab });
      if (problem.message) void ui.showErrorMessage(problem.message);
      return;
    }
    const record = jobRecord(draft, server);
    const before = opened.mode === "edit" ? opened.profile : undefined;
    const isRescheduled =
      scheduleChanged(before?.fullSchedule, record.fullSchedule) ||
      scheduleChanged(before?.incSchedule, record.incSchedule);
    this.setState({ isSaving: true });
    try {
      if (!moduleSessionId) {
        throw new Error("Open a Ostra connection before saving backup profiles.");
      }
      onSaved(await ShellInterface.tolm.saveProfile(moduleSessionId, home, record), record.label);
      this.dialogRef.current?.close(false);
      const what = isRescheduled ? "Backup profile and schedule were" : "Backup profile was";
      void ui.showInformationMessage(`${what} saved successfully.`);
    } catch (error) {
      void ui.showErrorMessage(`Cannot save backup profile: ${errorText(error)}`);
    } finally {
      this.setState({ isSaving: false });
    }
  }
}
