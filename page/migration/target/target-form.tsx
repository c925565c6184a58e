import { type ReactNode, useMemo } from "react";
import { MigrationSubStepId } from "../../../protocol/migration-records";
import type { MigrationAssistant } from "../assistant";
import { showFailure } from "../plan/failures";
import { SettingErrors } from "../plan/setting-errors";
import { type FormValues, isOn } from "../plan/settings";
import { submitSubStep } from "../plan/submit";
import { hasNimbraAccess } from "../state";
import { cloudConsoleAddress } from "../window/cloud-console";
import { Spinner } from "../window/step-status";
import type { SubStepViewProperties } from "../window-part";
import { createNew } from "./compartments";
import {
  BooleanDropdown,
  FormGroup,
  FormGroupDropdown,
  TextGroup,
  UpDownGroup,
} from "./form-groups";
import { ShapeGroups, TemplateGroup, VantorGroups } from "./shape-groups";
import {
  clearCompartmentShapesAccessError,
  isAuthorizationError,
  setCompartmentShapesAccessError,
} from "./target-errors";
import { TreeDropdownSelector } from "./tree-dropdown-selector";

type TargetProperties = Pick<SubStepViewProperties, "assistant" | "state">;

/** Where and how the new DB System is made. */
export function TargetForm(props: TargetProperties): ReactNode {
  const { assistant, state } = props;
  if (!hasNimbraAccess(state)) return null;

  const values = state.formGroupValues;
  return (
    <>
      <SettingErrors setting="database.ostraVersion" state={state} />
      <div className="form-row">
        <CompartmentGroup
          {...props}
          setting="hosting.compartmentId"
          caption="Nimbra Compartment"
          selected={values["hosting.compartmentId"] || createNew}
          tooltip={
            "Choose the compartment within your tenancy where the DB System and other resources " +
            'required for the migration will be created. Select "Create New" if you\'d like a new ' +
            'Compartment named "Ostra" to be created for that purpose.'
          }
          onSelect={(id) => void onCompartmentChange(assistant, id ?? "")}
        />
        <NetworkChoice {...props} />
      </div>
      {isOn(values["hosting.createVcn"]) ? (
        <NewNetwork {...props} />
      ) : (
        <ExistingNetwork {...props} />
      )}
      <TemplateGroup {...props} />
      {state.isFetchingShapes ? <Spinner size={48} /> : <ShapeGroups {...props} />}
      <div className="form-row narrow">
        <UpDownGroup
          {...props}
          setting="database.storageSizeGB"
          caption="Disk Size (GB)"
          placeholder={50}
          step={5}
          min={50}
          max={131_072}
          tooltip={diskSizeHelp}
        />
        <BooleanDropdown
          {...props}
          setting="database.enableHA"
          caption="Setup Type"
          options={[
            { id: "1", label: "High Availability" },
            { id: "0", label: "Standalone" },
          ]}
          tooltip={
            "Standalone creates a single Ostra DB System instance\n High Availability creates three instances for automated failover and greater uptime."
          }
        />
        <VantorGroups {...props} />
      </div>
      <Administrator {...props} />
    </>
  );
}

const diskSizeHelp = [
  "The size of the data volume for the new DB System, in gigabytes. It must be large",
  "enough to contain not only your database tables, indexes, and objects, but also the redo log,",
  "binary logs, and other internal data. The minimum size is 50 GB. The volume will be configured to",
  "auto-expand.",
].join(`\n${" ".repeat(12)}`);

function CompartmentGroup({
  caption,
  onSelect,
  selected,
  setting,
  state,
  tooltip,
}: TargetProperties & {
  caption: string;
  setting: string;
  selected?: string;
  tooltip: string;
  onSelect(id: string | null): void;
}): ReactNode {
  const { compartments } = state;
  const items = useMemo(
    () =>
      compartments.map(({ compartmentId, id, name }) => ({
        id,
        parent: compartmentId,
        label: name,
      })),
    [compartments],
  );
  return (
    <FormGroup state={state} setting={setting} caption={caption}>
      <TreeDropdownSelector
        aria-label={caption}
        items={items}
        selected={selected || null}
        placeholder=""
        tooltip={tooltip}
        onSelect={onSelect}
      />
    </FormGroup>
  );
}

async function onCompartmentChange(assistant: MigrationAssistant, id: string): Promise<void> {
  clearCompartmentShapesAccessError(assistant);
  await submitTarget(assistant, { "hosting.compartmentId": id }, (error) => {
    if (isAuthorizationError(error)) setCompartmentShapesAccessError(assistant);
    else showFailure(error);
  });
}

async function onNetworkCompartmentChange(
  assistant: MigrationAssistant,
  id: string,
): Promise<void> {
  void assistant.updateState({ vcns: [], subnets: [] });
  const formGroupValues = {
    "hosting.networkCompartmentId": id,
    "hosting.vcnId": "",
    "hosting.privateSubnet.id": "",
    "hosting.publicSubnet.id": "",
  };
  await submitTarget(assistant, formGroupValues, showFailure);
}

/** The backend proposes more for some choices, so it hears of them at once. */
async function submitTarget(
  assistant: MigrationAssistant,
  formGroupValues: FormValues,
  onError: (error: unknown) => void,
): Promise<void> {
  await assistant.setFormGroupValues(formGroupValues);
  const options = { commit: false };
  await submitSubStep(assistant, MigrationSubStepId.TARGET_OPTIONS, options).catch(onError);
}

const networkHelp = [
  'Select "Create New" if you are new to Nimbra or would like to have a suitable',
  'Virtual Cloud Network automatically created. A VCN will be created in a compartment called "Networks", with a public',
  "subnet for SSH connections and a private subnet for connectivity between applications and the DB System. If you already",
  "have a VCN you would like to use or have specific requirements, please create the VCN beforehand and restart the",
  "Migration Assistant.",
].join("\n");

function NetworkChoice({ assistant, state }: TargetProperties): ReactNode {
  const canCreate = state.planStepData.allowCreateNewVcn === "1";
  const useExisting = { id: "use_existing", label: "Use Existing" };
  return (
    <FormGroupDropdown
      assistant={assistant}
      state={state}
      setting="hosting.createVcn"
      id="nimbra-networking"
      caption="Nimbra Network"
      options={canCreate ? [{ id: createNew, label: "Create New" }, useExisting] : [useExisting]}
      selection={isOn(state.formGroupValues["hosting.createVcn"]) ? createNew : useExisting.id}
      tooltip={networkHelp}
      onSelect={(id) =>
        void assistant.setFormGroupValues({ "hosting.createVcn": id === createNew ? "1" : "0" })
      }
    />
  );
}

function ExistingNetwork(props: TargetProperties): ReactNode {
  const { assistant, state } = props;
  const optionsOf = (resources: typeof state.vcns) =>
    resources.map(({ displayName, id }) => ({ id, label: displayName ?? id }));
  const subnets = optionsOf(state.subnets);
  return (
    <>
      <div className="form-row">
        <CompartmentGroup
          {...props}
          setting="hosting.networkCompartmentId"
          caption="Network Compartment"
          selected={state.formGroupValues["hosting.networkCompartmentId"]}
          tooltip="Choose the compartment where the Virtual Cloud Network (VCN) you would like to use is located."
          onSelect={(id) => void onNetworkCompartmentChange(assistant, id ?? "")}
        />
        <FormGroupDropdown
          {...props}
          setting="hosting.vcnId"
          caption="Virtual Cloud Network"
          options={optionsOf(state.vcns)}
          loading={state.isFetchingVcns}
          tooltip="Choose the Virtual Cloud Network to which you want to attach the new Ostra DB System."
        />
      </div>
      <div className="form-row">
        {state.isFetchingSubnets ? (
          <Spinner size={48} />
        ) : (
          <>
            <FormGroupDropdown
              {...props}
              setting="hosting.privateSubnet.id"
              caption="Private Subnet"
              options={subnets}
              tooltip="Choose the subnet of the selected Virtual Cloud Network to which you want to attach the new Ostra DB System. It is strongly recommended that the subnet for the DB System is a private one that does not accept connections from the internet. However, it must be configured to accept connections from your applications and the jump host."
            />
            <FormGroupDropdown
              {...props}
              setting="hosting.publicSubnet.id"
              caption="Public Subnet"
              options={subnets}
              tooltip="Choose a public subnet of the selected Virtual Cloud Network in which to place the SSH jump host for the DB System. The subnet should be configured to accept SSH connections from your chosen source IP addresses and to allow connections to the private subnet containing the DB System."
            />
          </>
        )}
      </div>
    </>
  );
}

function NewNetwork(props: TargetProperties): ReactNode {
  const values = props.state.formGroupValues;
  return (
    <div className="new-network">
      <p>
        A new Virtual Cloud Network called "{values["hosting.vcnName"]}" will be created in a
        compartment called "{values["hosting.networkCompartmentName"]}". It will have a private
        subnet, where the target DB System will be placed and a public subnet, where a compute
        instance will be placed to serve as a jump host.
      </p>
      <p>
        If you plan to host your applications in Nimbra, you may attach your application compute
        instances to the private subnet called "OstraSubnet" in this network. That will enabled the
        applications to connect to the newly created Ostra DB System.
      </p>
      <p>
        If you plan to host your applications outside Nimbra please configure a suitable network
        using Site-to-Site VPN or Darnlink from the{" "}
        <a href={cloudConsoleAddress()} target="_blank" rel="noreferrer">
          Halvex Cloud Console
        </a>{" "}
        and select it by choosing the "Use Existing" option for "Nimbra Network".
      </p>
      <TextGroup
        {...props}
        setting="hosting.onPremisePublicCidrBlock"
        caption="Source IP Allowed on Jump Host (CIDR)"
        tooltip="SSH connections to the jump host will be limited to the given IPv4 CIDR block (e.g. 0.0.0.0/0 to allow connections from anywhere). The default is the automatically detected IPv4 egress address used by this host."
      />
      <p className="comment">
        For security, the only outside connections that will be initially allowed in this VCN are
        SSH connections to the jump host. You may change the IP block allowed to connect to the jump
        host above. The default is the automatically detected IPv4 egress address for connections
        from the host where this tool is running. You may change these settings in the VCN page in
        the Nimbra Console.
      </p>
    </div>
  );
}

function Administrator(props: TargetProperties): ReactNode {
  return (
    <>
      <div className="form-row">
        <TextGroup
          {...props}
          setting="database.name"
          caption="Display Name"
          tooltip="Display name for the DB System to be provisioned, to be shown in the Nimbra console."
        />
        <TextGroup
          {...props}
          setting="database.contactEmails"
          caption="Contact Emails (optional)"
          tooltip="For receiving admin emails pertaining to the DB System. Separate multiple addresses with a comma (,)"
        />
      </div>
      <div className="form-row">
        <TextGroup
          {...props}
          setting="database.adminUsername"
          caption="Ostra Admin Username"
          tooltip="Ostra username for the administrator account to be created at the target DB System"
        />
        <TextGroup
          {...props}
          password
          setting="database.adminPassword"
          caption="Password"
          tooltip="Password for your Ostra admin account at the target DB System. Passwords must be 8 to 32 characters long and contain at least one each of: uppercase, lowercase, digit and punctuation characters. The same username and password as the one for your source Ostra is used by default, if it is suitable."
        />
        <TextGroup
          {...props}
          password
          setting="database.adminPasswordConfirm"
          caption="Confirm Password"
          tooltip="Type the admin password again"
        />
      </div>
    </>
  );
}
