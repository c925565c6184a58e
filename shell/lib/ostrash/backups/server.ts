import { resolve } from "node:path";
import type { DatabaseSession } from "../sessions/database-session";
import type { HomeServer } from "./home";

/** What a page's connection tells of its server. */
export interface ConnectedServer extends Omit<HomeServer, "account"> {
  /** The account of the connection. */
  user: string;
}

/** Asks a server where it lies. Only servers that keep their files on this machine can be backed up. */
export async function serverOf(session: DatabaseSession): Promise<ConnectedServer> {
  const { target, info } = session;
  if (target.dbType !== "Ostra") throw new Error("Only Ostra servers can be backed up.");
  const [uuid, datadir, basedir, user] = await firstRow(
    session,
    "SELECT @@server_uuid, @@datadir, @@basedir, CURRENT_USER()",
  );
  const { scheme, host, port, socket } = target.options;
  return {
    uuid,
    datadir: resolve(datadir),
    basedir: resolve(basedir),
    version: info.version,
    edition: info.edition || info.versionComment,
    options: { scheme, host, port, socket },
    user,
  };
}

async function firstRow(session: DatabaseSession, sql: string): Promise<string[]> {
  const packets: string[] = [];
  await session.execute(sql, [], 1, (json) => {
    packets.push(Buffer.concat(json).toString());
    return undefined;
  });
  return JSON.parse(packets[0]).rows[0];
}
