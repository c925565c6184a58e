/*
 * Keeps the lists of networks and subnets in line with the choices in the form. Each watcher
 * reacts to one setting: it fetches and stores what depends on it, or empties the lists below a
 * cleared choice. refreshCurrentNimbraResources does this in one pass for the choices as they
 * stand, from the compartment to the network, its subnets and then the shapes. When a fetch of
 * networks or subnets resolves with undefined, its caller stops without storing a list.
 */
import type { VeskCompartment, VeskResource } from "../../messaging";
import type { MigrationAssistant } from "../assistant";
import { emptyAfterError, lookUp } from "../cloud/lookups";
import type { FormValues } from "../plan/settings";
import { hasNimbraAccess } from "../state";
import type { FieldWatcher } from "../window-part";
import { addCreateNewOstraCompartment, createNew } from "./compartments";
import { updateShapes } from "./shape-lookups";

const noSubnets = { "hosting.privateSubnet.id": "", "hosting.publicSubnet.id": "" };
/**
 * Subnets belong to a network, so dropping the network has to drop both of them too.
 */
const noNetwork = { "hosting.vcnId": "", ...noSubnets };

export function fetchCompartments(
  assistant: MigrationAssistant,
  profile: string,
): Promise<VeskCompartment[] | undefined> {
  // The message belongs to a sign-in under way. Loading the list at another time leaves the status
  // text alone.
  if (assistant.state.nimbraLoginInProgress) {
    const nimbraSignInStatusMessage = "Loading Nimbra compartments...";
    void assistant.updateState({ nimbraSignInStatusMessage });
  }
  return lookUp(
    assistant,
    "isFetchingCompartments",
    [],
    () => assistant.quor.getVeskCompartments(profile),
    emptyAfterError("compartments"),
  );
}

function fetchVcns(
  assistant: MigrationAssistant,
  profile: string,
  compartmentId: string,
): Promise<VeskResource[] | undefined> {
  return lookUp(
    assistant,
    "isFetchingVcns",
    ["hosting.networkCompartmentId"],
    // One that is still to be made has none.
    async () =>
      compartmentId === createNew ? [] : assistant.quor.getVeskNetworks(profile, compartmentId),
    emptyAfterError("VCNs"),
  );
}

function fetchSubnets(
  assistant: MigrationAssistant,
  profile: string,
  networkId: string,
): Promise<VeskResource[] | undefined> {
  return lookUp(
    assistant,
    "isFetchingSubnets",
    ["hosting.vcnId"],
    () => assistant.quor.getVeskSubnets(profile, networkId),
    emptyAfterError("subnets"),
  );
}

/** Offers the new compartment, which no list of the cloud holds. */
export function offerNewCompartment(
  assistant: MigrationAssistant,
  compartments = assistant.state.compartments,
): Promise<void> {
  // The list in the state may already hold the "create_new" entry. It is taken out before a new
  // one is added, so repeated calls don't double it.
  const { formGroupValues } = assistant.state;
  return assistant.updateState(addCreateNewOstraCompartment(compartments, formGroupValues));
}

/** Reads the networks and shapes again for what is chosen, and drops choices that have gone. */
export async function refreshCurrentNimbraResources(assistant: MigrationAssistant): Promise<void> {
  if (!hasNimbraAccess(assistant.state)) return;
  // The rest pattern copies the choices before the first request, so the checks below all go by
  // the same ones.
  const { profile = "", ...values } = assistant.state.formGroupValues;
  const compartmentId = values["hosting.networkCompartmentId"];
  const isAmong = (id: string | undefined, list: readonly VeskResource[]) =>
    list.some((resource) => resource.id === id);

  // An empty list and undefined differ: the first is an answer and clears the network below, the
  // second ends the refresh with the choices untouched.
  const vcns = compartmentId ? await fetchVcns(assistant, profile, compartmentId) : [];
  if (!vcns) return;
  const networkId = values["hosting.vcnId"];
  if (!networkId || !isAmong(networkId, vcns)) {
    await assistant.updateState({ vcns, subnets: [], formGroupValues: noNetwork });
  } else {
    const subnets = await fetchSubnets(assistant, profile, networkId);
    if (!subnets) return;
    // Each subnet is judged by itself. If only the public one is missing from the list, gone is
    // ["hosting.publicSubnet.id"] and the private choice stays.
    const gone = Object.keys(noSubnets).filter((name) => !isAmong(values[name], subnets));
    const formGroupValues: FormValues = Object.fromEntries(gone.map((name) => [name, ""]));
    await assistant.updateState({ vcns, subnets, formGroupValues });
  }
  await updateShapes(assistant);
}

/** The lists of networks follow the choices that they depend on, whoever has made them. */
export const networkWatchers: readonly FieldWatcher[] = [
  {
    setting: "hosting.parentCompartmentId",
    // The arrow function is needed: passed directly, offerNewCompartment would get the changed id
    // as its list of compartments.
    changed: (assistant) => offerNewCompartment(assistant),
  },
  {
    setting: "hosting.networkCompartmentId",
    when: (id, state) => id !== "" && hasNimbraAccess(state),
    // The network is dropped only if a compartment was set before and the network did not change
    // along with it. On a first choice the earlier id is empty, so the network stays.
    async changed(assistant, id, before) {
      // A network that came along with its compartment belongs there.
      const isOrphan = before.get("hosting.networkCompartmentId") && !before.has("hosting.vcnId");
      const { profile = "" } = assistant.state.formGroupValues;
      const vcns = await fetchVcns(assistant, profile, id);
      if (!vcns) return;
      await assistant.updateState(
        isOrphan ? { vcns, subnets: [], formGroupValues: noNetwork } : { vcns },
      );
    },
  },
  {
    setting: "hosting.networkCompartmentId",
    // Clearing needs no answer from the cloud, so this also applies without access to it.
    when: (id) => id === "",
    changed: (assistant) =>
      assistant.updateState({ vcns: [], subnets: [], formGroupValues: noNetwork }),
  },
  {
    setting: "hosting.vcnId",
    when: (id) => id === "",
    changed: (assistant) => assistant.updateState({ subnets: [] }),
  },
  {
    setting: "hosting.vcnId",
    when: (id, state) => id !== "" && hasNimbraAccess(state),
    async changed(assistant, id) {
      const { profile = "" } = assistant.state.formGroupValues;
      const subnets = await fetchSubnets(assistant, profile, id);
      if (subnets) await assistant.updateState({ subnets });
    },
  },
  {
    setting: "hosting.compartmentId",
    // An empty id counts as well, since the shapes are then those of the parent or the root.
    when: (_id, state) => hasNimbraAccess(state),
    changed: (assistant) => updateShapes(assistant),
  },
];
