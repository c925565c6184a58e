import { reloadLoaded } from "../app/entries/reloading";
import type { NimbraDataModel } from "./model/nimbra-data-model";

/** Reads the profiles anew, and in each what somebody has looked at. */
export async function reloadProfiles(model: NimbraDataModel): Promise<void> {
  await model.updateProfiles();
  const seen = model.profiles.filter(({ state }) => state.expandedOnce);
  await Promise.all(seen.map((profile) => reloadLoaded(profile)));
}
