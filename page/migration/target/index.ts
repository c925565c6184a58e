import type { WindowPart } from "../window-part";
import { networkWatchers } from "./networks";
import { dropOutdatedErrors } from "./target-errors";

/** What the migration makes in the cloud. Its form stands below the choice of the profile. */
export const target: WindowPart = {
  watchers: networkWatchers,
  stateChanged: dropOutdatedErrors,
};
