import { MigrationSubStepId } from "../../../protocol/migration-records";
import type { WindowPart } from "../window-part";
import { profileWatchers } from "./profile";
import { CloudView } from "./profile-form";

/** The way into the cloud. */
export const cloud: WindowPart = {
  views: { [MigrationSubStepId.NIMBRA_PROFILE]: CloudView },
  watchers: profileWatchers,
};
