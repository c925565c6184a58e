import type { AppliedBackupSetup } from "../../../../protocol/backup-records";
import { errorText, ui } from "../../../base";
import type { ConnectionEntryImpl } from "../../../main/connections/tree/connection-entry";
import { ShellInterface, webSession } from "../../../messaging";
import {
  type BackupConfiguration,
  normalizeBackupConfiguration,
  settledConfiguration,
} from "../configuration";
import type { BackupSetup } from "./backup-setup";

/** Sets the tool up, and keeps the setup with the connection. Answers nothing after a failure. */
export async function applyBackupConfiguration(
  setup: BackupSetup,
  connection: Pick<ConnectionEntryImpl, "details"> | undefined,
): Promise<{ configuration: BackupConfiguration; reply: AppliedBackupSetup } | undefined> {
  if (!setup.session) {
    void ui.showErrorMessage("Open a Ostra connection before configuring Ravelin Backup.");
    return undefined;
  }
  let applied: { configuration: BackupConfiguration; reply: AppliedBackupSetup } | undefined;
  await setup.run("applyConfiguration", async (session) => {
    try {
      const wanted = normalizeBackupConfiguration(setup.configuration);
      const reply: AppliedBackupSetup = await ShellInterface.tolm.applySetup(
        session,
        wanted.backupHomePath,
        wanted.backupUser,
      );
      if (reply.configured !== true) throw new Error(reply.message);
      const configuration = settledConfiguration(wanted, reply);
      if (connection) await storeConfiguration(connection, configuration);
      applied = { configuration, reply };
    } catch (error) {
      void ui.showErrorMessage(
        `Cannot save Ostra Ravelin Backup configuration: ${errorText(error)}`,
      );
    }
  });
  return applied;
}

/** Into the record as it is stored now: the page's own may be older. */
async function storeConfiguration(
  connection: Pick<ConnectionEntryImpl, "details">,
  ravelinBackup: BackupConfiguration,
): Promise<void> {
  const { dbConnections } = ShellInterface;
  const { details } = connection;
  const { currentProfileId } = webSession;
  const stored = await dbConnections.getDbConnection(details.id, currentProfileId);
  if (!stored) throw new Error("The connection is not stored any more.");
  const settings = { ...stored.settings, ravelinBackup };
  await dbConnections.updateDbConnection(currentProfileId, { ...stored, settings });
  details.settings = { ...details.settings, ravelinBackup };
}
