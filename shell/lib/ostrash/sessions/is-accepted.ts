import { EngineError, errorCode } from "../engines/engine";
import { DatabaseSession, type SessionServices, type SessionTarget } from "./database-session";

/** Whether an account can sign in with the password that is known of it. */
export async function isAccepted(
  target: SessionTarget,
  services: SessionServices,
): Promise<boolean> {
  if (target.password === undefined) return false;
  try {
    await (await DatabaseSession.open(target, services)).close();
    return true;
  } catch (error) {
    const code = error instanceof EngineError ? error.code : undefined;
    if (code === errorCode.accessDenied || code === errorCode.passwordExpired) return false;
    throw error;
  }
}
