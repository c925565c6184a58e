import type { ReactNode } from "react";
import {
  MigrationConnectivity,
  type MigrationStepData,
  MigrationSubStepId,
  MigrationType,
} from "../../../protocol/migration-records";
import { CheckState } from "../../base";
import { Dropdown, DropdownItem, Icon, IconGlyph, Label, Radiobutton } from "../../controls";
import { SettingErrors } from "../plan/setting-errors";
import type { MigrationState } from "../state";
import type { SubStepViewProperties } from "../window-part";
import "./checks.css";

/** What the source and the cloud allow. Only a complete answer of the backend counts. */
function resolveMigrationAllowance({
  backendState,
}: Pick<MigrationState, "backendState">): MigrationStepData[MigrationSubStepId.MIGRATION_TYPE] {
  const data = backendState[MigrationSubStepId.MIGRATION_TYPE]?.data as
    | Partial<MigrationStepData[MigrationSubStepId.MIGRATION_TYPE]>
    | undefined;
  const { allowedConnectivity, allowedTypes } = data ?? {};
  return allowedTypes && allowedConnectivity
    ? { allowedConnectivity, allowedTypes }
    : {
        allowedTypes: Object.values(MigrationType),
        allowedConnectivity: Object.values(MigrationConnectivity),
      };
}

/** Only a hot migration needs a way back to the source. The choice is kept for when it comes back. */
function effectiveConnectivity({
  formGroupValues,
}: Pick<MigrationState, "formGroupValues">): string {
  const isHot = formGroupValues.type === MigrationType.HOT;
  return (isHot && formGroupValues.connectivity) || MigrationConnectivity.NOT_SET;
}

export function MigrationTypeView({ assistant, state }: SubStepViewProperties): ReactNode {
  const { allowedTypes } = resolveMigrationAllowance(state);
  return (
    <div className="migration-type">
      <p className="comment">
        Select the type of migration to perform, considering whether and how will applications be
        switched to the newly migrated Ostra Vantor DB System.
      </p>
      <div className="migration-type-radios" role="radiogroup">
        {types
          .filter(({ type }) => allowedTypes.includes(type))
          .map(({ caption, comments, type }) => (
            <div key={type}>
              <Radiobutton
                name="migration-type"
                caption={caption}
                checkState={
                  state.formGroupValues.type === type ? CheckState.Checked : CheckState.Unchecked
                }
                onChange={() => void assistant.setFormGroupValues({ type })}
              />
              {comments}
            </div>
          ))}
      </div>
      <SettingErrors setting="type" state={state} />
      <ConnectivityOptions assistant={assistant} state={state} />
    </div>
  );
}

const types = [
  {
    type: MigrationType.COLD,
    caption: "Cold Migration",
    comments: (
      <p className="comment">
        A snapshot of the source database will be created and loaded into the target DB System.
        Database updates by applications done during the migration will be missing from the target
        database. You must stop applications from writing during the entire migration process if you
        don't want to miss any updates.
      </p>
    ),
  },
  {
    type: MigrationType.HOT,
    caption: "Hot Migration",
    comments: (
      <>
        <p className="comment">
          At the end of the snapshot copy, an inbound replication channel will be created at the
          target database. The replication channel will continuously apply any updates received by
          the source database to the target. Required application downtime will be much shorter, but
          the target database will need to be able to connect from your Virtual Cloud Network in
          Nimbra to port 3306 of the source database host.
        </p>
        <div className="comment">
          <Icon className="warning" src={IconGlyph.Warning} /> Your Ostra credentials will be stored
          in the Ostra Vantor service to allow the inbound replication channel to connect to your
          source database.
        </div>
      </>
    ),
  },
];

function ConnectivityOptions({
  assistant,
  state,
}: Pick<SubStepViewProperties, "assistant" | "state">): ReactNode {
  if (state.formGroupValues.type === MigrationType.COLD) return null;

  const { allowedConnectivity } = resolveMigrationAllowance(state);
  const chosen = effectiveConnectivity(state);
  const explanation = connectivities.find(({ id }) => id === chosen)?.explanation;
  return (
    <div className="migration-sub-type">
      <SettingErrors setting="connectivity" state={state} />
      <Label caption="Network Connectivity for Inbound Replication" />
      <Dropdown
        id="connectivity"
        aria-label="Network Connectivity for Inbound Replication"
        selection={chosen}
        onSelect={(_final, _selection, payload) =>
          void assistant.setFormGroupValues({ connectivity: payload as string })
        }
      >
        {connectivities
          .filter(({ id }) => allowedConnectivity.includes(id))
          .map(({ caption, id }) => (
            <DropdownItem key={id} id={id} payload={id} caption={caption} />
          ))}
      </Dropdown>
      {explanation && <p className="comment">{explanation}</p>}
    </div>
  );
}

const siteToSiteHelp = "https://docs.example.com/cloud/site-to-site-vpn";
const throughTunnel =
  "The target DB System will replicate from your source database through a SSH tunnel running on " +
  "the Nimbra jump host provisioned by this tool.";

const connectivities = [
  {
    id: MigrationConnectivity.SITE_TO_SITE,
    caption: "Direct (Site-to-Site VPN)",
    explanation: (
      <>
        Assumes direct network connectivity from the target DB System to the source database using{" "}
        <a href={siteToSiteHelp} target="_blank" rel="noreferrer">
          Site-to-Site VPN
        </a>{" "}
        or Darnlink. You must select a pre-configured VCN that allows connections to port 3306 of
        your on-premises source database from the subnet where the DB System will be attached to.
      </>
    ),
  },
  {
    id: MigrationConnectivity.SSH_TUNNEL,
    caption: "SSH Tunnel",
    explanation: `${throughTunnel} You must manually start a SSH tunnel from your on-premises network to the jump host.`,
  },
  {
    id: MigrationConnectivity.LOCAL_SSH_TUNNEL,
    caption: "SSH Tunnel (automatic)",
    explanation: `${throughTunnel} A SSH tunnel will be automatically started on the host this tool is running on. Note that the tunnel will close when this tool is closed.`,
  },
];
