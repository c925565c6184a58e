import { Component, type ReactNode } from "react";
import type { BackupSetupState } from "../../../../protocol/backup-records";
import { Wizard } from "../../../app/wizard/wizard";
import { Button } from "../../../controls";
import type { ConnectionEntryImpl } from "../../../main/connections/tree/connection-entry";
import type { BackupConfiguration, BackupServerInfo } from "../configuration";
import { BackupUserStep } from "./account-step";
import { applyBackupConfiguration } from "./apply";
import type { BackupSetup, SetupPart } from "./backup-setup";
import { BackupHomeStep } from "./home-step";
import { SetupChecks } from "./setup-checks";
import { ValidationStatusLine } from "./status-line";
import { accessStatus, mayGoOn, setupSteps, toolStatus } from "./step-rules";

export interface BackupSetupProperties {
  /** Nothing may be asked or changed: the server is down, or the page has no session. */
  backupCommandsDisabled: boolean;
  configuration: BackupConfiguration;
  /** Keeps the configuration once it is applied. */
  connection?: Pick<ConnectionEntryImpl, "details">;
  moduleSessionId: string | undefined;
  serverInfo: BackupServerInfo;
  setupState?: BackupSetupState;
  onApplied(configuration: BackupConfiguration, reply: BackupSetupState): void;
}

interface BackupSetupWizardProperties extends BackupSetupProperties {
  expectedOstrabackupPath: string;
  loadError?: string;
  onCancel(): void;
}

/** By step: what is checked on it, and what is asked anew whenever it is entered. */
const checkedParts: ReadonlyArray<readonly SetupPart[]> = [[], ["access"], ["home"], ["account"]];
const forgottenParts: typeof checkedParts = [[], ["access"], ["home", "account"], ["account"]];

/** Sets the backup tool up for a server that has none yet. */
export class BackupSetupWizard extends Component<BackupSetupWizardProperties, { step: number }> {
  override state = { step: 0 };

  override render(): ReactNode {
    const { step } = this.state;
    return (
      <SetupChecks {...this.props} shown={checkedParts[step]}>
        {this.renderStep}
      </SetupChecks>
    );
  }

  private readonly renderStep = (setup: BackupSetup): ReactNode => {
    const { backupCommandsDisabled, loadError, onCancel, setupState } = this.props;
    const { step } = this.state;
    const [title, description] = this.describe(step, setup);
    const isBusy = setup.operation !== undefined;
    return (
      <Wizard
        steps={setupSteps}
        current={step}
        title={title}
        description={description}
        status={this.renderStatus(setup)}
        isBusy={isBusy}
        canGoOn={!backupCommandsDisabled && mayGoOn(step, setup, setupState)}
        finishCaption={setup.operation === "applyConfiguration" ? "Applying" : "Finish"}
        onCancel={onCancel}
        onBack={() => this.go(setup, step - 1)}
        onNext={() =>
          step < setupSteps.length - 1 ? this.go(setup, step + 1) : void this.apply(setup)
        }
      >
        {this.renderBody(setup, backupCommandsDisabled || isBusy)}
        {loadError && !setup.validHome && (
          <ValidationStatusLine status={{ message: loadError, tone: "warn" }} />
        )}
      </Wizard>
    );
  };

  private describe(step: number, setup: BackupSetup): [title: string, description: ReactNode] {
    const { datadir } = this.datadirFacts(setup);
    const pages: ReturnType<typeof this.describe>[] = [
      [
        "Ostra Ravelin Backup",
        <>
          <p>
            Ostra Ravelin Backup (Tolm) provides online backup and recovery for Ostra databases,
            including full, incremental, partial, and point-in-time recovery workflows. It is
            intended for production environments where backups need to be consistent, restorable,
            and minimally disruptive to running workloads. Key capabilities include compression,
            encryption, backup validation, selective restore, and support for backing up to local or
            cloud storage.
          </p>
          <p>
            This wizard checks pre-requisites and configures Ostra Davenloft for securely creating
            and scheduling backups using Tolm.
          </p>
        </>,
      ],
      [
        "Read Access to Ostra Data Directory",
        `ostrabackup requires read access to the Ostra data directory (${datadir}). Thus, the user you run Davenloft as must have read permission to data directory and its contents.`,
      ],
      [
        "Backup Home Directory",
        "The backup home stores backup files, backup profiles, configuration and other files for this Ostra instance.",
      ],
      [
        "Ostra User for Backups",
        "ostrabackup will use this Ostra account to connect to the target server. The account should have Tolm backup privileges, including BACKUP_ADMIN, backup history table privileges, and read privileges. The wizard automatically checks the account on this page. If an account does not exist, the wizard can create one. If you already have an account, you must either provide its password or reset it to a new one.",
      ],
    ];
    return pages[step];
  }

  private renderBody(setup: BackupSetup, disabled: boolean): ReactNode {
    const { step } = this.state;
    if (step === 0) {
      return (
        <p>
          Path to ostrabackup binary: <b>{this.toolPath}</b>
        </p>
      );
    }
    if (step === 1) return this.renderDatadir(setup);
    if (step === 3) return <BackupUserStep setup={setup} disabled={disabled} />;
    return (
      <>
        <BackupHomeStep setup={setup} disabled={disabled} />
        <p className="setupNote">
          The directory must be owned by the current OS user, allow only owner access, and be
          readable and writable by Ostra Davenloft. It must not already be configured for another
          Ostra data directory.
        </p>
      </>
    );
  }

  private renderDatadir(setup: BackupSetup): ReactNode {
    const { currentOsUser, datadirGroup, datadirOwner } = this.datadirFacts(setup);
    const { datadir } = this.props.serverInfo;
    const isRoot = datadirOwner === "root";
    return (
      <div>
        <p>Current OS user: {currentOsUser}</p>
        <p>Ostra data directory: {datadir}</p>
        <p>
          Data directory owner: user {datadirOwner}, group {datadirGroup}
          {isRoot && " (running ostrad and backups as root is strongly discouraged)"}
        </p>
      </div>
    );
  }

  private renderStatus(setup: BackupSetup): ReactNode {
    const { backupCommandsDisabled, serverInfo, setupState } = this.props;
    const { step } = this.state;
    if (step === 0) {
      return <ValidationStatusLine status={toolStatus(setupState, this.toolPath)} />;
    }
    if (step > 1) return undefined;
    const { access, operation } = setup;
    const canCheck = !operation && access !== undefined && !access.answer?.valid;
    return (
      <div className="setupChoice">
        <ValidationStatusLine status={accessStatus(setup, serverInfo.datadir)} />
        {canCheck && (
          <Button
            caption="Check Again"
            disabled={backupCommandsDisabled}
            onClick={() => void setup.checkAccess()}
          />
        )}
      </div>
    );
  }

  private get toolPath(): string {
    const { expectedOstrabackupPath, setupState } = this.props;
    return setupState?.ostrabackupPath || expectedOstrabackupPath;
  }

  /** As the check has found them, or the setup state before. */
  private datadirFacts(setup: BackupSetup) {
    const known = setup.access?.answer ?? this.props.setupState;
    return {
      datadir: known?.datadir || "Unknown",
      datadirOwner: known?.datadirOwner || "Unknown",
      datadirGroup: known?.datadirGroup || "Unknown",
      currentOsUser: known?.currentOsUser || "Unknown",
    };
  }

  private go(setup: BackupSetup, step: number): void {
    setup.forget(...forgottenParts[step]);
    this.setState({ step });
  }

  private async apply(setup: BackupSetup): Promise<void> {
    const applied = await applyBackupConfiguration(setup, this.props.connection);
    if (applied) this.props.onApplied(applied.configuration, applied.reply);
  }
}
