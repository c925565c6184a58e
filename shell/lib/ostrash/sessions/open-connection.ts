import { credentialUrl } from "../../../../protocol/connection-secrets";
import { EngineError, errorCode } from "../engines/engine";
import { Cancelled, type Request } from "../request";
import type { Credentials } from "../store/credentials";
import { DatabaseSession, type SessionServices } from "./database-session";

export interface OpenOptions {
  connection: { db_type: string; options: Record<string, unknown> };
  /** A password that the page knows; it need not be this account's. */
  password?: string;
  /** Opens only to see whether it works: a given password is then the one to judge. */
  isTest?: boolean;
}

/** Opens a connection, asking the user for the password when none of those known fits. */
export async function openConnection(
  { connection, password, isTest }: OpenOptions,
  { sessions, credentials, userId }: OpeningServices,
  request: Request,
): Promise<DatabaseSession> {
  const { db_type: dbType, options } = connection;
  const open = (password?: string) => DatabaseSession.open({ dbType, options, password }, sessions);
  if (isTest && password !== undefined) return open(password);

  const url = credentialUrl(options);
  const known = [password, credentials.get(userId, url)].filter((one) => one !== undefined);
  for (const one of known.length > 0 ? known : [undefined]) {
    try {
      return await open(one);
    } catch (error) {
      if (!(error instanceof EngineError) || error.code !== errorCode.accessDenied) throw error;
    }
  }
  const entered = await request.ask({
    type: "password",
    prompt: `Please provide the password for '${url}':`,
  });
  if (entered === undefined) throw new Cancelled();
  const session = await open(entered);
  if (!isTest && (await wantsToSave(url, request))) credentials.set(userId, url, entered);
  return session;
}

export interface OpeningServices {
  sessions: SessionServices;
  credentials: Credentials;
  userId: number;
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
