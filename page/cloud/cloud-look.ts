import {
  NimbraDbSystem,
  NimbraLifecycleState,
  NimbraLoadBalancer,
  nimbraEntityIcons,
} from "../app";
import { Assets } from "../controls";
import type { EntryLook } from "../main/side-bar/tree-rows";
import {
  NimbraBastionEntry,
  NimbraCompartmentEntry,
  NimbraConfigProfileEntry,
  NimbraDbSystemEntry,
  NimbraLoadBalancerEntry,
  type NimbraTreeEntry,
  NimbraVantorClusterEntry,
} from "./model/entries";

const { file, nimbra, overlay } = Assets;
const dot = (icon: string) => [{ icon, mask: overlay.statusDotMask }];

/** How an entry of the cloud tree looks. A dot marks what cannot be used as it is. */
export function cloudLook(entry: NimbraTreeEntry): EntryLook {
  if (entry instanceof NimbraConfigProfileEntry) {
    const isMarked = entry.profileData.isCurrent;
    return { icon: isMarked ? nimbra.profileCurrentIcon : nimbra.profileIcon, isMarked };
  }
  if (entry instanceof NimbraCompartmentEntry) {
    const isMarked = entry.compartmentDetails.isCurrent;
    return { icon: isMarked ? file.folderCurrentIcon : file.folderIcon, isMarked };
  }
  if (entry instanceof NimbraBastionEntry) {
    const { isCurrent: isMarked, lifecycleState } = entry.summary;
    const isActive = lifecycleState === NimbraLifecycleState.Active;
    const icon = isMarked ? nimbra.bastionCurrentIcon : nimbra.bastionIcon;
    return { icon, isMarked, ...(!isActive && marked(lifecycleState)) };
  }
  if (entry instanceof NimbraDbSystemEntry) {
    const icon = entry.cluster ? nimbra.dbSystemVtxIcon : nimbra.dbSystemIcon;
    return { icon, ...systemMark(entry.details.lifecycleState) };
  }
  if (entry instanceof NimbraVantorClusterEntry) {
    const { vantorCluster } = entry.parent.details;
    return { icon: nimbra.computeIcon, ...systemMark(vantorCluster?.lifecycleState) };
  }
  const icon = nimbraEntityIcons[entry.type];
  if (entry instanceof NimbraLoadBalancerEntry) {
    const { lifecycleState } = entry.details;
    const isActive = lifecycleState === NimbraLoadBalancer.LifecycleState.Active;
    return { icon, ...(!isActive && marked(lifecycleState)) };
  }
  return { icon };
}

/** The colour alone would not tell everybody. */
const marked = (state = "", icon = overlay.statusDotOrange): Partial<EntryLook> => ({
  overlays: dot(icon),
  detail: state.toLowerCase().replaceAll("_", " ") || undefined,
});

function systemMark(state?: string): Partial<EntryLook> {
  const { Active, Failed, Inactive } = NimbraDbSystem.LifecycleState;
  if (state === Active) return {};
  const isOff = state === Inactive || state === Failed;
  return marked(state, isOff ? overlay.statusDotRed : overlay.statusDotOrange);
}
