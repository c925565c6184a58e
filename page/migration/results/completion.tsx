/*
 * Renders the closing page of a migration from the summary and the state of the replication
 * channel, and lets the user delete what was created only for the migration. An error of the
 * channel replaces the congratulation and hides the advice that relies on running replication. The
 * boxes write their choice to the assistant's state, from which both the button and
 * deleteTemporaryResources read it. After deletion the work status is fetched anew, so that the
 * page follows what the backend reports.
 */
import type { ReactNode } from "react";
import {
  MigrationConnectivity,
  MigrationSubStepId,
  type MigrationSummary,
  MigrationType,
} from "../../../protocol/migration-records";
import { CheckState, errorText, ui } from "../../base";
import { Button, Checkbox, glyphClassNames, IconGlyph } from "../../controls";
import type { MigrationAssistant } from "../assistant";
import type { MigrationState } from "../state";
import { cloudConsoleAddress } from "../window/cloud-console";
import type { SubStepViewProperties } from "../window-part";
import { updateWorkStatus } from "../work/watch";
import { CodeBox } from "./work-step";
import "./completion.css";

/** The login of the jump host's image. */
const jumpHostUser = "quor";

/** How to reach the new server, and what the migration leaves behind. */
export function Completion({ assistant, state }: SubStepViewProperties): ReactNode {
  const { summaryInfo: summary } = state;
  // Without the new system's id there is nothing to describe or link to, so the page stays empty.
  if (!summary.dbSystemId) return null;
  const { host, port } = state.databaseSource;
  const { adminUser, dbSystemIP = "", dbSystemId, dbSystemName, region } = summary;
  const isHot = summary.migrationType === MigrationType.HOT;
  const steps = state.tiles.flatMap((tile) => tile.steps);
  // Undefined when the plan has no channel sub-step or its work has not reported yet; both count
  // as no interruption.
  const channel = steps.find(({ id }) => id === MigrationSubStepId.MONITOR_CHANNEL)?.workStage;
  // Only the first error is shown. An empty list leaves this undefined, and the page
  // congratulates.
  const [interruption] = channel?.errors ?? [];
  // Decides on the warning about closing the window. It appears only for a hot migration with an
  // uninterrupted channel, because only then does replication still depend on the tunnel.
  const keepsTunnel = summary.cloudConnectivity === MigrationConnectivity.LOCAL_SSH_TUNNEL;
  return (
    <div className="explanation completion">
      {interruption ? <p className="stage-error">{interruption}</p> : <h3>Congratulations! 🎉</h3>}
      <p>
        Your Ostra database at {host}:{port} has been migrated to a new Ostra Vantor DB System in
        Nimbra.
      </p>
      <p>
        You may now connect your new DB System to try it out, perform tests and switch over
        applications.
      </p>
      <p>
        The new Ostra DB System named <strong>"{dbSystemName}"</strong> in compartment{" "}
        {summary.fullCompartmentName} is located at:
      </p>
      <CodeBox text={dbSystemIP} />
      <p>
        Manage DB System in the{" "}
        <ConsoleLink path={`/ostraaas/db-systems/${dbSystemId}`} region={region}>
          Nimbra Console
        </ConsoleLink>
      </p>
      <p>
        If you do not have Site-to-Site VPN, you can use the SSH jump host that was provisioned
        during migration:
      </p>
      <CodeBox text={sshCommand(summary)} />
      <p>
        And use Ostra Shell from there (password is what you provided earlier and defaults to the
        same as for your source database):
      </p>
      <CodeBox text={`ostrash -p ${adminUser}@${dbSystemIP}`} />
      <p>
        Tip: you can copy the private key for the jump host to your regular SSH configuration
        directory to keep it for the future.
      </p>
      {isHot && !interruption && <SwitchOver />}
      <p>
        <strong>You may now close this Migration Assistant by closing this window.</strong>
      </p>
      {isHot && !interruption && keepsTunnel && (
        <p>
          ⚠️ Please note that the SSH tunnel is maintained by this Migration Assistant. Closing this
          application will close the SSH tunnel, interrupting the inbound replication channel. If
          you would like to keep the tunnel open for longer, you can manually start a SSH tunnel to
          the jump host using any regular SSH client and close this application.
        </p>
      )}
      {(summary.createdJumpHost || summary.createdBucket) && (
        <TemporaryResources assistant={assistant} state={state} />
      )}
    </div>
  );
}

/**
 * The quotes keep a key path with spaces in one piece: "/my keys/id" gives ssh -i"/my keys/id"
 * -oIdentityAgent=none, followed by user and host. Turning the agent off keeps ssh from offering
 * the agent's keys, which could use up the server's login attempts before the right key has its
 * turn.
 */
function sshCommand({ jumpHostKeyPath, jumpHostPublicIP }: MigrationSummary): string {
  return `ssh -i"${jumpHostKeyPath}" -oIdentityAgent=none ${jumpHostUser}@${jumpHostPublicIP}`;
}

/**
 * States that replication is active, so it may be rendered only for a hot migration whose channel
 * reports no error. The order of the steps matters: writes at the source stop before applications
 * move, and the channel is stopped last, so that the remaining changes still arrive.
 */
function SwitchOver(): ReactNode {
  return (
    <>
      <p>
        A replication channel is now active between your source database and the new DB System. The
        replication state and progress can be monitored from the{" "}
        <em>"Monitor Replication Progress"</em> section below.
      </p>
      <p>
        To switch applications over to the new DB System without data loss, perform the following
        steps at a time of your convenience (i.e. when database update activity is low):
      </p>
      <ol>
        <li>Wait until the replication backlog is low enough</li>
        <li>
          Enable <code>super_read_only</code> mode at the source Ostra instance to stop writes there
        </li>
        <li>Switch your applications to the new DB System</li>
        <li>Stop the replication channel and decommission the source database</li>
      </ol>
    </>
  );
}

/**
 * A row appears only while the summary names its resource. The button needs at least one box that
 * is ticked and whose resource exists: with no jumpHostId, a deleteJumpHost that is still true
 * does not enable it, and an unticked bucket leaves it disabled.
 */
function TemporaryResources({ assistant, state }: Omit<SubStepViewProperties, "subStep">) {
  const { deleteBucket, deleteJumpHost, summaryInfo } = state;
  const { bucketName, bucketNamespace, jumpHostId, region } = summaryInfo;
  return (
    <>
      <hr />
      <p>
        Select below whether you want to keep or delete any of the temporary resources created
        during the migration. You may also delete any of these resources from the Nimbra console.
      </p>
      {jumpHostId && (
        <div className="resource">
          <Choice assistant={assistant} field="deleteJumpHost" isChosen={deleteJumpHost} />
          <ConsoleLink path={`/compute/instances/${jumpHostId}`} region={region}>
            jump host
          </ConsoleLink>
        </div>
      )}
      {bucketName && (
        <div className="resource">
          <Choice assistant={assistant} field="deleteBucket" isChosen={deleteBucket} />
          <ConsoleLink
            path={`/object-storage/buckets/${bucketNamespace}/${bucketName}`}
            region={region}
          >
            bucket with exported data
          </ConsoleLink>
        </div>
      )}
      <Button
        className="finish-migration"
        caption="Delete Selected Nimbra Resources"
        disabled={!(jumpHostId && deleteJumpHost) && !(bucketName && deleteBucket)}
        onClick={() => void deleteTemporaryResources(assistant)}
      />
    </>
  );
}

/**
 * A controlled box: it shows the flag from the state and writes the flag back under the name given
 * in field. The type admits just the two deletion flags, so the computed key can't touch other
 * state. Whatever is not Checked is stored as false.
 */
function Choice(properties: {
  assistant: MigrationAssistant;
  field: keyof Pick<MigrationState, "deleteBucket" | "deleteJumpHost">;
  isChosen: boolean;
}): ReactNode {
  const { assistant, field, isChosen } = properties;
  return (
    <Checkbox
      caption="Delete"
      checkState={isChosen ? CheckState.Checked : CheckState.Unchecked}
      onChange={(checkState) =>
        void assistant.updateState({ [field]: checkState === CheckState.Checked })
      }
    />
  );
}

/**
 * Opens in a new tab, since leaving this window would end the assistant, and with it a tunnel that
 * it may be keeping open.
 */
function ConsoleLink(properties: { path: string; region?: string; children: string }): ReactNode {
  const { children, path, region } = properties;
  return (
    <a href={cloudConsoleAddress(path, region)} target="_blank" rel="noreferrer">
      {children} <span className={glyphClassNames(IconGlyph.LinkExternal)} />
    </a>
  );
}

/** The choice was made by the boxes: nobody is asked again. */
export async function deleteTemporaryResources(assistant: MigrationAssistant): Promise<void> {
  const { client, state } = assistant;
  // Both flags are read before the first wait, so a box changed while the request runs has no
  // effect on what is deleted.
  const { deleteBucket, deleteJumpHost } = state;
  try {
    // The window stays busy until the new status has been applied, not just until the deletion is
    // done; the status must be asked for afterwards, or it would still describe the old resources.
    await assistant.whileBusy("Deleting selected Nimbra resources...", async () => {
      await client.workClean({ deleteBucket, deleteJumpHost });
      // What has gone is not offered again.
      await updateWorkStatus(assistant, await client.workStatus());
    });
  } catch (error) {
    // Failures of the deletion and of the status request after it both end here. The function
    // therefore resolves in either case, and the button can ignore its promise.
    void ui.showErrorMessage(`The resources could not be deleted: ${errorText(error)}`);
  }
}
