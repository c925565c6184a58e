import { requisitions, webSession } from "../../messaging";
import type { ConnectionDataModel } from "../connections/tree/connection-data-model";
import type { Workplace } from "./workplace";

/** Asks as closing the window does: as much would be lost. */
export async function logOut(
  workplace: Workplace,
  connections: ConnectionDataModel,
): Promise<boolean> {
  if (!(await workplace.mayCloseWindow())) return false;
  await workplace.closeAll();
  await connections.clear();
  webSession.clearCredentials();
  return requisitions.execute("userLoggedOut");
}
