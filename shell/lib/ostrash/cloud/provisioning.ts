import type { CloudAccounts, CloudProfile, CloudResource } from "./accounts";

/** What DB Systems and other machines can be made of. Every region has the same. */

export const availableRegions = ["nimbra-west-1", "nimbra-north-1", "nimbra-east-1"];

export const availabilityDomains = ({ tenancy }: CloudProfile) =>
  [1, 2].map((number) => ({ name: `AD-${number}`, compartment_id: tenancy }));

export interface DbSystemShape {
  name: string;
  memory_size_in_gbs: number;
  is_supported_for: string[];
}

const dbSystemShape = (name: string, memory_size_in_gbs: number): DbSystemShape => ({
  name,
  memory_size_in_gbs,
  is_supported_for: [name.startsWith("Vantor.") ? "VANTORCLUSTER" : "DBSYSTEM"],
});

export const dbSystemShapes: readonly DbSystemShape[] = [
  dbSystemShape("Ostra.Free", 8),
  ...[2, 4, 8, 16, 32, 64].map((cpus) => dbSystemShape(`Ostra.${cpus}`, cpus * 8)),
  dbSystemShape("Vantor.Free", 16),
  dbSystemShape("Vantor.32GB", 32),
  dbSystemShape("Vantor.512GB", 512),
];

const computeShape = (shape: string, platform: string, bandwidth: number) => ({
  shape,
  ncpus: 1,
  memory_in_gbs: 12,
  ncpu_options: { min: 1, max: 64 },
  // These names end in capitals, which snake case would lose.
  memory_options: { minInGBs: 1, maxInGBs: 1024 },
  networking_bandwidth_in_gbps: bandwidth,
  platform_config_options: { type: `${platform}_VM` },
});

export const computeShapes = [
  computeShape("Node.General.K7.Elastic", "AMD", 1),
  computeShape("Node.General.T3.Elastic", "INTEL", 4),
  computeShape("Node.General.R2.Elastic", "ARM", 1),
];

export const networksOf = (cloud: CloudAccounts, profile: CloudProfile, compartmentId: string) =>
  cloud.list(profile, compartmentId, "networks");

export function subnetsOf(
  cloud: CloudAccounts,
  profile: CloudProfile,
  networkId: string,
): CloudResource[] {
  const { compartment_id } = cloud.find(profile, networkId, "networks");
  const all = cloud.list(profile, compartment_id, "subnets");
  return all.filter(({ vcn_id }) => vcn_id === networkId);
}
