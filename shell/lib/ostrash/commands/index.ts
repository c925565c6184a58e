import { refusable } from "../cloud/refusals";
import { accounts } from "./accounts";
import { cloud } from "./cloud";
import { cloudProvisioning } from "./cloud-provisioning";
import { cogna } from "./cogna";
import type { CommandFunction, Families } from "./command";
import { core } from "./core";
import { db } from "./db";
import { dbConnections } from "./db-connections";
import { debuggerCommands } from "./debugger";
import { drav } from "./drav";
import { duality } from "./duality";
import { executionHistory } from "./execution-history";
import { format } from "./format";
import { kalo } from "./kalo";
import { legacy } from "./legacy";
import { migration } from "./migration";
import { objectStorage } from "./object-storage";
import { shell } from "./shell";
import { sqlEditor } from "./sql-editor";
import { tolm } from "./tolm";
import { users } from "./users";
import { visualExplain } from "./visual-explain";

/** Every command by family. A new family is a module of its own and a line here. */
const families: Families = {
  drav,
  "gui.core": core,
  "gui.db": { ...db, ...duality },
  "gui.dbConnections": dbConnections,
  "gui.debugger": debuggerCommands,
  "gui.legacy": legacy,
  "gui.migration": migration,
  "gui.ostra": accounts,
  "gui.shell": shell,
  "gui.sqlEditor": { ...sqlEditor, ...executionHistory, ...format, ...visualExplain },
  "gui.tolm": tolm,
  "gui.users": users,
  kalo,
  vesk: refusable({ ...cloud, ...objectStorage, ...cogna, ...cloudProvisioning }),
};

/** Answered before anybody has signed in. */
const openToAll = new Set(["gui.core.get_backend_information"]);

export const commands = new Map<string, { run: CommandFunction; needsNoUser: boolean }>(
  Object.entries(families).flatMap(([family, functions]) =>
    Object.entries(functions).map(([name, run]) => {
      const command = `${family}.${name}`;
      return [command, { run, needsNoUser: openToAll.has(command) }] as const;
    }),
  ),
);
