import type { ShellInterfaceQuor } from "../../messaging";
import {
  NimbraBastionEntry,
  type NimbraCompartmentEntry,
  NimbraComputeInstanceEntry,
  NimbraDbSystemEntry,
  NimbraLoadBalancerEntry,
} from "./entries";
import type { NimbraDataModel } from "./nimbra-data-model";

/** The lists of a compartment that the cloud is asked for, one by one. */
export type ResourceList = "dbSystems" | "computeInstances" | "bastions" | "loadBalancers";

interface ListDescription<Name extends ResourceList> {
  /** What the user is told to have no right to see. */
  what: string;
  /** Nothing when the user has given up on a question of the cloud's. */
  read(
    quor: ShellInterfaceQuor,
    compartment: NimbraCompartmentEntry,
    model: NimbraDataModel,
  ): Promise<NimbraCompartmentEntry[Name] | undefined>;
}

/** Where a compartment's things are, for the cloud. */
const placeOf = ({ compartmentDetails, profileData }: NimbraCompartmentEntry) =>
  [profileData.profile, compartmentDetails.id] as const;

export const resourceLists: { readonly [Name in ResourceList]: ListDescription<Name> } = {
  dbSystems: {
    what: "Ostra DB Systems",
    read: async (quor, parent) =>
      (await quor.getVeskOstraDbSystems(...placeOf(parent)))?.map(
        (record) => new NimbraDbSystemEntry(parent, record),
      ),
  },
  computeInstances: {
    what: "compute instances",
    read: async (quor, parent) =>
      (await quor.getVeskComputeInstances(...placeOf(parent)))?.map(
        (record) => new NimbraComputeInstanceEntry(parent, record),
      ),
  },
  bastions: {
    what: "bastions",
    read: async (quor, parent, model) =>
      (await quor.getVeskBastions(...placeOf(parent)))?.map(
        (record) => new NimbraBastionEntry(parent, record, model),
      ),
  },
  loadBalancers: {
    what: "load balancers",
    read: async (quor, parent) =>
      (await quor.listLoadBalancers(...placeOf(parent)))?.map(
        (record) => new NimbraLoadBalancerEntry(parent, record),
      ),
  },
};
