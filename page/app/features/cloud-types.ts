import { Assets } from "../../controls";

/** The user's cloud accounts, as far as the frame of the window has to do with them. */
export interface CloudModel {
  /** Loads the profiles, once. */
  initialize(): Promise<void>;
  /** Forgets everything, for the next user. */
  clear(): void;
  /** Reads the bastions anew that stand beside a DB System, wherever somebody has looked at it. */
  updateBastions(dbSystemId: string): Promise<void>;
}

declare module "../entries/document-context" {
  interface DocumentModels {
    /** Comes with the feature that shows the cloud. */
    nimbraDataModel?: CloudModel;
  }
}

/** An entry of the cloud tree. */
export enum NimbraTreeEntryType {
  ConfigurationProfile = 0,
  Compartment = 1,
  Bastion = 2,
  ComputeInstance = 3,
  DbSystem = 4,
  VantorCluster = 5,
  LoadBalancer = 6,
}

export const nimbraEntityIcons: Readonly<Record<NimbraTreeEntryType, string>> = {
  [NimbraTreeEntryType.ConfigurationProfile]: Assets.nimbra.profileIcon,
  [NimbraTreeEntryType.Compartment]: Assets.file.folderIcon,
  [NimbraTreeEntryType.Bastion]: Assets.nimbra.bastionIcon,
  [NimbraTreeEntryType.ComputeInstance]: Assets.nimbra.computeIcon,
  [NimbraTreeEntryType.DbSystem]: Assets.nimbra.dbSystemIcon,
  [NimbraTreeEntryType.VantorCluster]: Assets.nimbra.dbSystemVtxIcon,
  [NimbraTreeEntryType.LoadBalancer]: Assets.nimbra.loadBalancerIcon,
};

/** The state of a bastion, as the cloud reports it. */
export enum NimbraLifecycleState {
  Creating = "CREATING",
  Updating = "UPDATING",
  Active = "ACTIVE",
  Deleting = "DELETING",
  Deleted = "DELETED",
  Failed = "FAILED",
  UnknownValue = "UNKNOWN_VALUE",
}

export const NimbraDbSystem = {
  LifecycleState: {
    Creating: "CREATING",
    Active: "ACTIVE",
    Inactive: "INACTIVE",
    Updating: "UPDATING",
    Deleting: "DELETING",
    Deleted: "DELETED",
    Failed: "FAILED",
    UnknownValue: "UNKNOWN_VALUE",
  },
} as const;

export const NimbraLoadBalancer = {
  LifecycleState: {
    Creating: "CREATING",
    Failed: "FAILED",
    Active: "ACTIVE",
    Deleting: "DELETING",
    Deleted: "DELETED",
    UnknownValue: "UNKNOWN_VALUE",
  },
} as const;

export enum TarnpoolNavigatorTab {
  Overview = "overview",
  Upload = "upload",
  Load = "load",
  Manage = "manage",
}
