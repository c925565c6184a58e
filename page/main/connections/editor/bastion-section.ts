import { CommonDialogValueOption, DBType, type OstraConnectionOptions } from "../../../base";
import type { DialogSection, ValueEditDialog } from "../../../controls";

/** What the fields ask of the cloud. */
export interface BastionActions {
  changeProfile(name: string): void;
  changeDbSystem(id: string): void;
  changeBastion(id: string): void;
}

export const bastionSectionCaption = "Nimbra Bastion Service";

const { Disabled } = CommonDialogValueOption;

/** The fields of a connection through a bastion. Those with names are filled from the cloud. */
export function bastionSection(
  options: OstraConnectionOptions,
  actions: BastionActions,
): DialogSection {
  const { "ostra-db-system-id": dbSystemId, "profile-name": profile } = options;
  // Another method's key is none for a bastion.
  const privateKey = dbSystemId === undefined ? undefined : options["ssh-identity-file"];
  const publicKey = options["ssh-public-identity-file"] ?? "id_rsa_ostra_shell.pub";
  return {
    caption: bastionSectionCaption,
    contexts: [DBType.Ostra, "useVESK"],
    groupName: "group1",
    values: {
      profileName: {
        type: "choice",
        caption: "Nimbra Profile Name",
        value: profile,
        choices: profile ? [profile] : [],
        horizontalSpan: 4,
        onChange: actions.changeProfile,
      },
      databaseTypeDescription: { type: "description", value: "" },
      sshKeyFile: {
        type: "resource",
        caption: "SSH Private Key File",
        value: privateKey ?? "id_rsa_ostra_shell",
        horizontalSpan: 4,
      },
      sshPublicKeyFile: {
        type: "resource",
        caption: "SSH Public Key File",
        value: dbSystemId ? publicKey : "",
        horizontalSpan: 4,
        options: dbSystemId ? [] : [Disabled],
      },
      ostraDbSystemId: {
        type: "text",
        caption: "Ostra DB System Nimbrad",
        value: dbSystemId,
        horizontalSpan: 8,
        onFocusLost: actions.changeDbSystem,
      },
      bastionId: {
        type: "text",
        caption: "Bastion Nimbrad",
        value: options["bastion-id"],
        horizontalSpan: 8,
        onFocusLost: actions.changeBastion,
      },
      ostraDbSystemName: {
        type: "text",
        caption: "Ostra DB System Name",
        horizontalSpan: 4,
        options: [Disabled],
      },
      bastionName: {
        type: "text",
        caption: "Bastion Name",
        horizontalSpan: 4,
        options: [Disabled],
      },
    },
  };
}

/** The part of the dialog that the cloud's answers go into. */
export type BastionFields = Pick<
  ValueEditDialog,
  "beginValueUpdating" | "updateDropdownValue" | "updateInputValue"
>;
