import type { DocumentModels } from "../../../app";
import { requisitions, webSession } from "../../../messaging";
import type { Workplace } from "../workplace";

/** Asks as closing the window does: as much would be lost. */
export async function logOut(
  workplace: Workplace,
  { connectionsDataModel, nimbraDataModel }: DocumentModels,
): Promise<boolean> {
  if (!(await workplace.mayCloseWindow("log out"))) return false;
  await workplace.closeAll();
  await connectionsDataModel.clear();
  nimbraDataModel?.clear();
  webSession.clearCredentials();
  return requisitions.execute("userLoggedOut");
}
