import type { ShellReply } from "../../../base";
import { requisitions, type ShellProfile, webSession } from "../../../messaging";
import { connectTestBackend } from "../../../messaging/testing/connect-test-backend";
import { ConnectionTags } from "../tags/connection-tags";

/**
 * Signs the local user in at a backend of the test's own. Resolves with a folder for databases. The
 * catalogue holds the sample connection, as a new user finds it.
 */
export async function signIn(): Promise<string> {
  const announced = Promise.withResolvers<ShellReply>();
  const take = async (reply: ShellReply) => {
    announced.resolve(reply);
    return true;
  };
  requisitions.register("webSessionStarted", take);
  const { folder } = await connectTestBackend();
  webSession.loadProfile((await announced.promise).activeProfile as ShellProfile);
  requisitions.unregister("webSessionStarted", take);
  ConnectionTags.loaded = false;
  return folder;
}
