/** REST services of a server: their tree, their dialogs, and code that uses them. */

import { CdmEntityType } from "../app/entries/entity-types";
import type { KaloRootEntry } from "../main/connections/tree/rest-service";
import type { Feature } from "../main/feature";
import { LoginDialog } from "./login/login-dialog";
import { RestDialogs } from "./rest-dialogs";
import { kaloCommands } from "./tree/commands";
import { updateKaloRoot } from "./tree/loaders";

export const rest: Feature = {
  commands: kaloCommands,
  dialogs: [RestDialogs, LoginDialog],
  branches: {
    [CdmEntityType.KaloRoot]: (entry, progress) => updateKaloRoot(entry as KaloRootEntry, progress),
  },
};
