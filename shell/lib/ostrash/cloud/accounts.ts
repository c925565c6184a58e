import { sampleUser } from "../engines/ostra/session/accounts";
import type { StoreDatabase } from "../store/store";
import { type Stage, stateAt } from "./clock";
import { cloudTrial, notFound } from "./refusals";
import {
  type ResourceKind,
  type SampleAccount,
  type SampleCompartment,
  sampleAccounts,
} from "./sample-accounts";

export interface CloudProfile {
  profile: string;
  region: string;
  /** The id of the tenancy's root compartment. */
  tenancy: string;
  /** Names the tenancy's object storage. */
  namespace: string;
  is_current: boolean;
}

export interface CloudCompartment {
  id: string;
  name: string;
  description: string;
  compartment_id: string | null;
  lifecycle_state: string;
  is_current: boolean;
}

/** A thing in a compartment, with the fields that its kind has in the cloud. */
export interface CloudResource {
  id: string;
  compartment_id: string;
  lifecycle_state: string;
  [field: string]: unknown;
}

/** A thing that a user has made has this state by the time since. */
const creation: Partial<Record<ResourceKind, readonly Stage<string>[]>> = {
  bastions: [
    ["CREATING", 4],
    ["ACTIVE", 0],
  ],
};

/** The cloud as one user finds it: the sample accounts with everything that the user has changed. */
export class CloudAccounts {
  constructor(
    private readonly store: StoreDatabase,
    private readonly userId: number,
  ) {}

  profiles(): CloudProfile[] {
    if (cloudTrial().signedOut && !this.chosen("", "sign-in")) return [];
    const current = this.chosen("", "profile") ?? sampleAccounts[0].profile;
    return sampleAccounts.map(({ profile, region, tenancy }) => ({
      profile,
      region,
      tenancy: tenancyId(tenancy),
      namespace: tenancy,
      is_current: profile === current,
    }));
  }

  /** The one in use when no name is given. */
  profile(name = ""): CloudProfile {
    const all = this.profiles();
    const found = all.find((one) => (name.trim() ? one.profile === name : one.is_current));
    if (!found) throw new Error(`There is no cloud profile "${name}".`);
    return found;
  }

  /** From now on the user has profiles. */
  signIn(): void {
    this.choose("", "sign-in", "done");
  }

  setCurrentProfile(name: string): void {
    this.choose("", "profile", this.profile(name).profile);
  }

  /** The whole tenancy, each compartment after the one that holds it. */
  compartments(profile: CloudProfile): CloudCompartment[] {
    const current = this.currentCompartmentId(profile);
    return this.placed(profile).map(({ id, parent, compartment }) => ({
      id,
      name: compartment.name,
      description: compartment.description,
      compartment_id: parent,
      lifecycle_state: "ACTIVE",
      is_current: id === current,
    }));
  }

  compartment(profile: CloudProfile, id: string): CloudCompartment {
    const found = this.compartments(profile).find((one) => one.id === id);
    if (!found) throw notFound();
    return found;
  }

  currentCompartmentId(profile: CloudProfile): string | null {
    const chosen = this.chosen(profile.profile, "compartment");
    if (chosen) return chosen;
    const account = accountOf(profile);
    const all = compartmentsOf(account);
    return (
      all.find(({ compartment }) => compartment.name === account.currentCompartment)?.id ?? null
    );
  }

  setCurrentCompartment(profile: CloudProfile, id: string): void {
    this.choose(profile.profile, "compartment", this.compartment(profile, id).id);
  }

  /** The things of one kind, as far as the account may see them. */
  list(profile: CloudProfile, compartmentId: string, kind: ResourceKind): CloudResource[] {
    const found = this.placed(profile).find(({ id }) => id === compartmentId);
    if (!found || found.compartment.refuses?.includes(kind)) throw notFound();
    const resources = [
      ...resourcesOf[kind](found.compartment, compartmentId, profile),
      ...this.added(profile, compartmentId, kind),
    ];
    if (kind !== "bastions") return resources;
    const current = this.chosen(profile.profile, "bastion");
    return resources.map((one) => ({ ...one, is_current: one.id === current }));
  }

  /** A thing by its id, wherever in the tenancy it is. */
  find(profile: CloudProfile, id: string, kind: ResourceKind): CloudResource {
    for (const compartment of this.placed(profile)) {
      if (compartment.compartment.refuses?.includes(kind)) continue;
      const found = this.list(profile, compartment.id, kind).find((one) => one.id === id);
      if (found) return found;
    }
    throw notFound();
  }

  setCurrentBastion(profile: CloudProfile, id: string): void {
    this.choose(profile.profile, "bastion", this.find(profile, id, "bastions").id);
  }

  /** Makes a thing, which is of use after a while. */
  add(
    profile: CloudProfile,
    kind: ResourceKind | "compartments",
    resource: Omit<CloudResource, "lifecycle_state">,
  ) {
    this.store
      .prepare(
        `insert into cloud_resources (user_id, config_profile, compartment_id, kind, id, fields, created_at)
         values (?, ?, ?, ?, ?, ?, ?)`,
      )
      .run(
        this.userId,
        profile.profile,
        resource.compartment_id,
        kind,
        resource.id,
        JSON.stringify(resource),
        Date.now(),
      );
  }

  /** Takes away a thing that was made here. */
  remove(id: string): void {
    this.store
      .prepare("delete from cloud_resources where user_id = ? and id = ?")
      .run(this.userId, id);
  }

  private placed(profile: CloudProfile): PlacedCompartment[] {
    const rows = this.store
      .prepare(
        `select fields from cloud_resources
         where user_id = ? and config_profile = ? and kind = 'compartments' order by created_at, id`,
      )
      .pluck()
      .all(this.userId, profile.profile) as string[];
    const added = rows.map((fields) => {
      const { id, compartment_id: parent, name, description } = JSON.parse(fields);
      return { id, parent, compartment: { name, description } };
    });
    return [...compartmentsOf(accountOf(profile)), ...added];
  }

  private added(profile: CloudProfile, compartmentId: string, kind: ResourceKind): CloudResource[] {
    const rows = this.store
      .prepare(
        `select fields, created_at from cloud_resources
         where user_id = ? and config_profile = ? and compartment_id = ? and kind = ?
         order by created_at, id`,
      )
      .all(this.userId, profile.profile, compartmentId, kind) as {
      fields: string;
      created_at: number;
    }[];
    return rows.map(({ fields, created_at }) => ({
      ...(JSON.parse(fields) as CloudResource),
      lifecycle_state: stateAt(creation[kind] ?? [["ACTIVE", 0]], created_at),
      time_created: new Date(created_at).toISOString(),
    }));
  }

  private chosen(profile: string, kind: string): string | undefined {
    return this.store
      .prepare(
        "select resource_id from cloud_choices where user_id = ? and config_profile = ? and kind = ?",
      )
      .pluck()
      .get(this.userId, profile, kind) as string | undefined;
  }

  private choose(profile: string, kind: string, id: string): void {
    this.store
      .prepare(
        `insert into cloud_choices (user_id, config_profile, kind, resource_id) values (?, ?, ?, ?)
         on conflict do update set resource_id = excluded.resource_id`,
      )
      .run(this.userId, profile, kind, id);
  }
}

/** Ids tell what they name, as those of the cloud do. */
export const cloudId = (kind: string, ...path: string[]) =>
  ["nimbrad1", kind, ...path.map((part) => part.toLowerCase().replace(/\W+/g, "-"))].join(".");

const tenancyId = (tenancy: string) => cloudId("tenancy", tenancy);

const accountOf = ({ profile }: CloudProfile) =>
  sampleAccounts.find((one) => one.profile === profile)!;

interface PlacedCompartment {
  id: string;
  parent: string | null;
  compartment: SampleCompartment;
}

function compartmentsOf({ tenancy, root }: SampleAccount): PlacedCompartment[] {
  const place = (compartment: SampleCompartment, parent: string | null): PlacedCompartment[] => {
    const id = parent ? cloudId("compartment", tenancy, compartment.name) : tenancyId(tenancy);
    const within = compartment.compartments ?? [];
    return [{ id, parent, compartment }, ...within.flatMap((one) => place(one, id))];
  };
  return place(root, null);
}

type ResourceReader = (
  compartment: SampleCompartment,
  compartment_id: string,
  profile: CloudProfile,
) => CloudResource[];

const resourcesOf: Record<ResourceKind, ResourceReader> = {
  dbSystems: ({ dbSystems = [] }, compartment_id, { namespace }) =>
    dbSystems.map(({ name, description, state, clusters = false, vantorCluster }) => ({
      id: cloudId("dbsystem", namespace, name),
      display_name: name,
      description,
      compartment_id,
      lifecycle_state: state,
      lifecycle_details: null,
      is_supported_for_vtx_cluster: clusters,
      is_supported_for_analytics_cluster: clusters,
      ...(vantorCluster && { vantor_cluster: vantorCluster }),
      // A connection through a bastion ends at the server on this machine.
      endpoints: [{ ip_address: "127.0.0.1", port: 3306 }],
      admin_username: sampleUser,
    })),
  bastions: ({ bastions = [] }, compartment_id, { namespace }) =>
    bastions.map(({ name }) => ({
      id: cloudId("bastion", namespace, name),
      name,
      bastion_type: "STANDARD",
      compartment_id,
      lifecycle_state: "ACTIVE",
    })),
  loadBalancers: ({ loadBalancers = [] }, compartment_id, { namespace }) =>
    loadBalancers.map(({ name }) => ({
      id: cloudId("loadbalancer", namespace, name),
      display_name: name,
      compartment_id,
      lifecycle_state: "ACTIVE",
    })),
  computeInstances: ({ computeInstances = [] }, compartment_id, { namespace }) =>
    computeInstances.map(({ name }, index) => ({
      id: cloudId("instance", namespace, name ?? `unnamed-${index}`),
      ...(name !== undefined && { display_name: name }),
      compartment_id,
      lifecycle_state: "RUNNING",
    })),
  buckets: ({ buckets = [] }, compartment_id, { namespace }) =>
    buckets.map((name) => ({
      id: cloudId("bucket", namespace, name),
      name,
      namespace,
      compartment_id,
      lifecycle_state: "ACTIVE",
    })),
  networks: ({ networks = [] }, compartment_id, { namespace }) =>
    networks.map(({ name }) => ({
      id: cloudId("network", namespace, name),
      display_name: name,
      compartment_id,
      lifecycle_state: "AVAILABLE",
    })),
  subnets: ({ networks = [] }, compartment_id, { namespace }) =>
    networks.flatMap(({ name, subnets }) =>
      subnets.map((subnet) => ({
        id: cloudId("subnet", namespace, name, subnet),
        display_name: subnet,
        vcn_id: cloudId("network", namespace, name),
        compartment_id,
        lifecycle_state: "AVAILABLE",
      })),
    ),
};
