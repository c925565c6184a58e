import type { SystemSchema } from "../session/system-tables";
import { informationTables } from "./information-schema";
import { accountTables } from "./ostra-schema";
import { performanceTables } from "./performance-schema";
import { sysTables } from "./sys-schema";
import { taskTables } from "./tasks-schema";

/** The server's own tables by schema. A function, since some of them list the others. */
export function systemSchemaTables(): Record<string, SystemSchema> {
  return {
    information_schema: informationTables,
    ostra: accountTables,
    ostra_tasks: taskTables,
    performance_schema: performanceTables,
    sys: sysTables,
  };
}
