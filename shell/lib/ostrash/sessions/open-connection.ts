import { credentialUrl } from "../../../../protocol/connection-secrets";
import { CloudAccounts } from "../cloud/accounts";
import { checkRoute } from "../cloud/bastion-route";
import { EngineError, errorCode } from "../engines/engine";
import { Cancelled, type Request } from "../request";
import type { Credentials } from "../store/credentials";
import type { StoreDatabase } from "../store/store";
import { DatabaseSession, type FormerState, type SessionServices } from "./database-session";

export interface OpenOptions {
  connection: { db_type: string; options: Record<string, unknown> };
  /** A password that the page knows; it need not be this account's. */
  password?: string;
  /** Opens only to see whether it works: a given password is then the one to judge. */
  isTest?: boolean;
  /** The session is to go on as this one was. */
  former?: FormerState;
}

/** Opens a connection, asking the user for the password when none of those known fits. */
export async function openConnection(
  { connection, former, password, isTest }: OpenOptions,
  { sessions, credentials, store, userId }: OpeningServices,
  request: Request,
): Promise<DatabaseSession> {
  const { db_type: dbType, options } = connection;
  checkRoute(options, new CloudAccounts(store, userId));
  const url = credentialUrl(options);
  const open = async (password?: string) => {
    const target = { dbType, options, password };
    try {
      return await DatabaseSession.open(target, sessions, former);
    } catch (error) {
      if (isTest || codeOf(error) !== errorCode.passwordExpired) throw error;
      const newPassword = await askForNewPassword(url, request);
      const changed = await DatabaseSession.open({ ...target, newPassword }, sessions);
      await changed.close();
      if (credentials.get(userId, url) !== undefined) credentials.set(userId, url, newPassword);
      return DatabaseSession.open({ ...target, password: newPassword }, sessions, former);
    }
  };
  if (isTest && password !== undefined) return open(password);

  const known = [password, credentials.get(userId, url)].filter((one) => one !== undefined);
  for (const one of known.length > 0 ? known : [undefined]) {
    try {
      return await open(one);
    } catch (error) {
      if (codeOf(error) !== errorCode.accessDenied) throw error;
    }
  }
  let refusal: string[] | undefined;
  while (true) {
    const entered = await request.ask({
      type: "password",
      prompt: `Please provide the password for '${url}':`,
      description: refusal,
    });
    if (entered === undefined) throw new Cancelled();
    try {
      const session = await open(entered);
      // By now it may be another one than was entered.
      const { password: valid = entered } = session.target;
      if (!isTest && (await wantsToSave(url, request))) credentials.set(userId, url, valid);
      return session;
    } catch (error) {
      // On a page that is open already, nothing else may lead back to the question.
      if (!former || codeOf(error) !== errorCode.accessDenied) throw error;
      refusal = [(error as EngineError).message];
    }
  }
}

export interface OpeningServices {
  sessions: SessionServices;
  credentials: Credentials;
  store: StoreDatabase;
  userId: number;
}

const codeOf = (error: unknown) => (error instanceof EngineError ? error.code : undefined);

/** Twice, since nobody sees what is typed. */
async function askForNewPassword(url: string, request: Request): Promise<string> {
  const ask = async (prompt: string, description: string) => {
    const answer = await request.ask({ type: "password", prompt, description: [description] });
    if (answer === undefined) throw new Cancelled();
    return answer;
  };
  const password = await ask(`New password for '${url}':`, "The password has expired.");
  const again = await ask(`Confirm the new password for '${url}':`, "Enter it once more.");
  if (password !== again) throw new Error("The password confirmation does not match.");
  return password;
}

async function wantsToSave(url: string, request: Request): Promise<boolean> {
  const answer = await request.ask({
    type: "confirm",
    title: "Save Password",
    prompt: `Save password for '${url}'?`,
    yes: "Yes",
    no: "No",
  });
  return answer === "Yes";
}
