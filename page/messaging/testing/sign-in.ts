import type { ShellReply } from "../../base";
import { requisitions, type ShellProfile, webSession } from "..";
import { connectTestBackend } from "./connect-test-backend";

/** Signs the local user in at a backend of the test's own. Resolves with a folder for databases. */
export async function signIn(): Promise<string> {
  const { promise: announced, resolve } = Promise.withResolvers<ShellReply>();
  const end = requisitions.register("webSessionStarted", (reply) => {
    resolve(reply);
    return true;
  });
  const { folder } = await connectTestBackend();
  webSession.loadProfile((await announced).activeProfile as ShellProfile);
  end();
  return folder;
}
