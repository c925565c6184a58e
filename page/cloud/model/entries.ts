import { NimbraTreeEntryType } from "../../app";
import type { TreeNode } from "../../app/entries/entity-types";
import { createTreeEntryState } from "../../app/entries/entity-types";
import type {
  VeskBastion,
  VeskCompartment,
  VeskConfigProfile,
  VeskDbSystem,
  VeskResource,
} from "../../messaging";
import type { NimbraDataModel } from "./nimbra-data-model";

/** An entry of the cloud tree. It holds the cloud's own record of what it shows. */
export abstract class NimbraTreeEntry implements TreeNode {
  abstract readonly type: NimbraTreeEntryType;
  abstract readonly caption: string;
  readonly state = createTreeEntryState();
  /** Tells the way from the top: the current compartment also stands below the root. */
  readonly id: string;

  constructor(
    id: string,
    readonly parent?: NimbraTreeEntry,
  ) {
    this.id = parent ? `${parent.id}/${id}` : id;
  }

  getChildren?(): NimbraTreeEntry[];
  refresh?(): Promise<boolean>;
}

export class NimbraConfigProfileEntry extends NimbraTreeEntry {
  readonly type = NimbraTreeEntryType.ConfigurationProfile;
  compartments: NimbraCompartmentEntry[] = [];

  constructor(
    private readonly model: NimbraDataModel,
    public profileData: VeskConfigProfile,
  ) {
    super(profileData.profile);
  }

  get caption(): string {
    return `${this.profileData.profile} (${this.profileData.region})`;
  }

  override getChildren = () => this.compartments;
  override refresh = () => this.model.updateProfile(this);

  /** False when it did not succeed, which the user knows by then. */
  makeDefault = () => this.model.setDefaultProfile(this.profileData);
}

export class NimbraCompartmentEntry extends NimbraTreeEntry {
  readonly type = NimbraTreeEntryType.Compartment;
  compartments: NimbraCompartmentEntry[] = [];
  dbSystems: NimbraDbSystemEntry[] = [];
  computeInstances: NimbraComputeInstanceEntry[] = [];
  bastions: NimbraBastionEntry[] = [];
  loadBalancers: NimbraLoadBalancerEntry[] = [];

  constructor(
    private readonly model: NimbraDataModel,
    override readonly parent: NimbraConfigProfileEntry | NimbraCompartmentEntry,
    public compartmentDetails: VeskCompartment,
  ) {
    super(compartmentDetails.id, parent);
  }

  get caption(): string {
    return this.compartmentDetails.name;
  }

  get profileData(): VeskConfigProfile {
    return this.parent.profileData;
  }

  override getChildren = (): NimbraTreeEntry[] => [
    ...this.compartments,
    ...this.dbSystems,
    ...this.computeInstances,
    ...this.bastions,
    ...this.loadBalancers,
  ];
  override refresh = () => this.model.updateCompartment(this);

  makeCurrent = () => this.model.setDefaultCompartment(this.profileData, this.compartmentDetails);
}

export class NimbraDbSystemEntry extends NimbraTreeEntry {
  readonly type = NimbraTreeEntryType.DbSystem;
  readonly cluster?: NimbraVantorClusterEntry;

  constructor(
    override readonly parent: NimbraCompartmentEntry,
    readonly details: VeskDbSystem,
  ) {
    super(details.id, parent);
    const { isSupportedForAnalyticsCluster, isSupportedForVtxCluster } = details;
    if (isSupportedForVtxCluster || isSupportedForAnalyticsCluster) {
      this.cluster = new NimbraVantorClusterEntry(this);
    }
    this.state.isLeaf = !this.cluster;
  }

  get caption(): string {
    return this.details.displayName;
  }

  override getChildren = () => (this.cluster ? [this.cluster] : []);
  override refresh = async () => {
    this.state.initialized = true;
    return true;
  };
}

export class NimbraVantorClusterEntry extends NimbraTreeEntry {
  readonly type = NimbraTreeEntryType.VantorCluster;

  constructor(override readonly parent: NimbraDbSystemEntry) {
    super("cluster", parent);
    Object.assign(this.state, { isLeaf: true, initialized: true });
  }

  get caption(): string {
    const { clusterSize = 0 } = this.parent.details.vantorCluster ?? {};
    return `Vantor Cluster (${clusterSize} node${clusterSize > 1 ? "s" : ""})`;
  }
}

export class NimbraComputeInstanceEntry extends NimbraTreeEntry {
  readonly type = NimbraTreeEntryType.ComputeInstance;

  constructor(
    override readonly parent: NimbraCompartmentEntry,
    readonly instance: VeskResource,
  ) {
    super(instance.id, parent);
    this.state.isLeaf = true;
  }

  get caption(): string {
    return this.instance.displayName ?? this.instance.id;
  }
}

export class NimbraBastionEntry extends NimbraTreeEntry {
  readonly type = NimbraTreeEntryType.Bastion;

  constructor(
    override readonly parent: NimbraCompartmentEntry,
    readonly summary: VeskBastion,
    private readonly model: NimbraDataModel,
  ) {
    super(summary.id, parent);
    this.state.isLeaf = true;
  }

  get caption(): string {
    return this.summary.name;
  }

  makeCurrent = () => this.model.setDefaultBastion(this.parent.profileData, this.summary);
}

export class NimbraLoadBalancerEntry extends NimbraTreeEntry {
  readonly type = NimbraTreeEntryType.LoadBalancer;

  constructor(
    override readonly parent: NimbraCompartmentEntry,
    readonly details: VeskResource,
  ) {
    super(details.id, parent);
    Object.assign(this.state, { isLeaf: true, initialized: true });
  }

  get caption(): string {
    return this.details.displayName ?? this.details.id;
  }
}
