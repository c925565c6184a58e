import { signIn as signInAtBackend } from "../../../messaging/testing/sign-in";
import { ConnectionTags } from "../tags/connection-tags";

/** The catalogue then holds the sample connection, as a new user finds it. */
export async function signIn(): Promise<string> {
  const folder = await signInAtBackend();
  ConnectionTags.loaded = false;
  return folder;
}
