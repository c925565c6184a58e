import type { MigrationState } from "../state";
import { signingIn } from "./sign-in-info";

const keysNote =
  "This may take longer than usual because the new Nimbra API keys need time to propagate.";

/** What the window is doing, for its footer. */
export function getMigrationSetupStatusMessage(state: MigrationState): string | undefined {
  const text = currentWork(state)?.trim();
  if (!text || !state.nimbraNewApiKeyUploadedThisSession || text.includes(keysNote)) return text;
  return `${text}${/[.!?]$/.test(text) ? "" : "."} ${keysNote}`;
}

function currentWork(state: MigrationState): string | undefined {
  if (state.nimbraLoginInProgress) return state.nimbraSignInStatusMessage ?? signingIn;
  if (state.isFetchingCompartments) return "Loading Nimbra compartments...";
  if (state.isFetchingSubnets) return "Loading subnets...";
  if (state.isFetchingVcns) return "Loading virtual cloud networks...";
  if (state.isFetchingShapes) return "Loading available shapes...";
  if (state.backendRequestInProgress) {
    return state.backendRequestStatusMessage ?? "Processing migration plan request...";
  }
  return undefined;
}
