import { Component, createRef, type ReactNode } from "react";
import { Button, Dialog } from "../../../controls";
import { normalizeBackupConfiguration } from "../configuration";
import { BackupUserStep } from "./account-step";
import { applyBackupConfiguration } from "./apply";
import type { BackupSetup, SetupPart } from "./backup-setup";
import { BackupHomeStep } from "./home-step";
import { SetupChecks } from "./setup-checks";
import type { BackupSetupProperties } from "./setup-wizard";

interface BackupSetupDialogProperties extends BackupSetupProperties {
  onClose(): void;
}

const shown: readonly SetupPart[] = ["home", "account"];

/** Changes the home or the account of a tool that is set up. Open as long as it is there. */
export class BackupSetupDialog extends Component<BackupSetupDialogProperties> {
  private readonly dialogRef = createRef<Dialog>();

  override componentDidMount(): void {
    this.dialogRef.current?.open();
  }

  override render(): ReactNode {
    return (
      <SetupChecks {...this.props} shown={shown}>
        {this.renderDialog}
      </SetupChecks>
    );
  }

  private readonly renderDialog = (setup: BackupSetup): ReactNode => {
    const { backupCommandsDisabled, onClose, serverInfo, setupState } = this.props;
    const isBusy = setup.operation !== undefined;
    const disabled = backupCommandsDisabled || isBusy;
    const mayApply = !disabled && this.isChanged(setup) && setup.hasValidAccount;
    return (
      <Dialog
        ref={this.dialogRef}
        className="backupSetupDialog"
        caption="Configure Ostra Ravelin Backup"
        disabled={isBusy}
        content={
          <>
            <dl className="detailRows">
              <dt>Ostra version</dt>
              <dd>{serverInfo.ostraVersion}</dd>
              <dt>Edition</dt>
              <dd>{serverInfo.ostraEdition}</dd>
              <dt>Data directory</dt>
              <dd>{serverInfo.datadir}</dd>
              <dt>Davenloft OS user</dt>
              <dd>{setupState?.currentOsUser || "Unknown"}</dd>
            </dl>
            <BackupHomeStep setup={setup} disabled={disabled} />
            <BackupUserStep setup={setup} disabled={disabled} />
          </>
        }
        actions={{
          end: [
            <Button
              key="apply"
              caption={setup.operation === "applyConfiguration" ? "Applying" : "Apply"}
              isDefault
              disabled={!mayApply}
              onClick={() => void this.apply(setup)}
            />,
            <Button
              key="cancel"
              caption="Cancel"
              disabled={isBusy}
              onClick={() => this.dialogRef.current?.close(true)}
            />,
          ],
        }}
        onClose={onClose}
      />
    );
  };

  private isChanged({ configuration }: BackupSetup): boolean {
    const wanted = normalizeBackupConfiguration(configuration);
    const { backupHomePath, backupUser } = normalizeBackupConfiguration(this.props.configuration);
    return wanted.backupHomePath !== backupHomePath || wanted.backupUser !== backupUser;
  }

  private async apply(setup: BackupSetup): Promise<void> {
    const applied = await applyBackupConfiguration(setup, this.props.connection);
    if (!applied) return;
    this.props.onApplied(applied.configuration, applied.reply);
    this.dialogRef.current?.close(false);
  }
}
