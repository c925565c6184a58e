import type { ReactNode } from "react";
import { Button, FileSelector } from "../../../controls";
import type { BackupSetup } from "./backup-setup";
import { ValidationStatusLine } from "./status-line";
import { homeStatus } from "./step-rules";

interface StepProperties {
  setup: BackupSetup;
  disabled: boolean;
}

/** Chooses the backup home, or makes it. */
export function BackupHomeStep({ disabled, setup }: StepProperties): ReactNode {
  const { configuration, home, operation } = setup;
  const { answer, failure } = home?.path === configuration.backupHomePath ? home : {};
  const canCreate = operation === "createBackupHome" || answer?.exists === false;
  const canCheck = !operation && (answer ? !answer.valid && answer.exists : failure !== undefined);
  return (
    <div className="setupField">
      <span className="caption">Backup home directory</span>
      <div className="setupChoice">
        <FileSelector
          id="backupHomeDirectory"
          aria-label="Backup home directory"
          title="Select backup home"
          openLabel="Use Directory"
          path={configuration.backupHomePath}
          canSelectFiles={false}
          canSelectFolders
          readOnly
          disabled={disabled}
          onChange={([directory]) => {
            const path = directory?.name.trim();
            if (path && !disabled && path !== configuration.backupHomePath) {
              setup.configure({ backupHomePath: path });
            }
          }}
        />
        {canCreate && (
          <Button
            caption={operation === "createBackupHome" ? "Creating" : "Create"}
            disabled={disabled}
            onClick={() => void setup.createHome()}
          />
        )}
        {canCheck && (
          <Button
            caption="Check Again"
            disabled={disabled}
            onClick={() => void setup.checkHome()}
          />
        )}
      </div>
      <ValidationStatusLine status={homeStatus(setup)} />
    </div>
  );
}
