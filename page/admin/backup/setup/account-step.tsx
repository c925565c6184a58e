import type { ReactNode } from "react";
import { Button, Input } from "../../../controls";
import {
  type AccountAction,
  accountAction,
  accountStatus,
  backupPasswordStatus,
  hasMissingGrants,
} from "./account-rules";
import type { BackupSetup, SetupOperation } from "./backup-setup";
import { ValidationStatusLine } from "./status-line";

interface ActionButton {
  caption: string;
  run(setup: BackupSetup): Promise<void>;
  /** Said while it runs. */
  busy?: [operation: SetupOperation, caption: string];
}

const actions: Readonly<Record<AccountAction, readonly ActionButton[]>> = {
  use: [{ caption: "Use Account", run: (setup) => setup.checkAccount() }],
  check: [{ caption: "Check Again", run: (setup) => setup.checkAccount() }],
  create: [
    {
      caption: "Create User",
      run: (setup) => setup.createAccount(),
      busy: ["createBackupAccount", "Creating"],
    },
  ],
  fix: [
    {
      caption: "Fix Account",
      run: (setup) => setup.fixAccount(),
      busy: ["fixBackupAccount", "Fixing..."],
    },
  ],
  password: [
    { caption: "Input Password", run: (setup) => setup.inputPassword() },
    { caption: "Reset Password", run: (setup) => setup.resetPassword() },
    { caption: "Reset to Random Password", run: (setup) => setup.resetPasswordTo() },
  ],
};

/** Chooses the account that the tool connects with, and brings it into shape. */
export function BackupUserStep(properties: { setup: BackupSetup; disabled: boolean }): ReactNode {
  const { disabled, setup } = properties;
  const action = accountAction(setup);
  const missingGrants = setup.account?.validation?.missingGrants ?? [];
  const status = accountStatus(setup);
  const passwordStatus = backupPasswordStatus(setup);
  return (
    <div className="setupField">
      <label htmlFor="backupUser">Ostra username for backups</label>
      <Input
        id="backupUser"
        spellCheck={false}
        disabled={disabled}
        value={setup.configuration.backupUser}
        onChange={(_event, { value = "" }) => setup.configure({ backupUser: value })}
      />
      {action === "password" && (
        <p>
          The Ostra account exists, please provide its password. If you don't know it, you may reset
          it.
        </p>
      )}
      {action && (
        <div className="setupActions">
          {actions[action].map(({ busy, caption, run }) => (
            <Button
              key={caption}
              caption={busy && busy[0] === setup.operation ? busy[1] : caption}
              disabled={disabled}
              onClick={() => void run(setup)}
            />
          ))}
        </div>
      )}
      {hasMissingGrants(setup) ? (
        <ValidationStatusLine status={{ message: "", tone: "warn" }}>
          Backup account is missing{" "}
          <u className="missingGrants" tabIndex={0} data-tooltip={missingGrants.join("\n")}>
            required grants
          </u>
          .
        </ValidationStatusLine>
      ) : (
        <ValidationStatusLine status={status} />
      )}
      {passwordStatus && passwordStatus.message !== status.message && (
        <ValidationStatusLine status={passwordStatus} />
      )}
    </div>
  );
}
