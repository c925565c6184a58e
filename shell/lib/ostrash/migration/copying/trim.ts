import { join } from "node:path";
import { quoted } from "../../../../../protocol/quoted-names";
import { serverFile } from "../../backups/program/snapshot";
import { using } from "../../backups/program/tables";
import { openUnattended } from "../../backups/program/unattended";
import { tryTrigger } from "../../engines/ostra/running/tried-triggers";
import type { ServerSession } from "../../engines/ostra/session/server-session";
import type { NamedObject } from "../selection";
import type { BrokenObject } from "./tasks";

/** Dropped in this order, so that nothing is missed by what goes later. */
const kinds: NamedObject["kind"][] = [
  "trigger",
  "event",
  "view",
  "procedure",
  "function",
  "library",
  "table",
];

const nameOf = ({ schema, name }: NamedObject) => quoted(schema, name);
export const described = ({ kind, schema, name }: NamedObject) => `The ${kind} "${schema}.${name}"`;

/**
 * Takes objects out of a dump, as a server drops them, and makes sure that the views and triggers
 * which stay can do without them.
 */
export async function leaveOut(
  dump: string,
  objects: NamedObject[],
  /** Those that could not be used before; without a list nothing is checked. */
  brokenViews: NamedObject[] | undefined,
  signal: AbortSignal,
  log: (line: string) => void,
): Promise<void> {
  const server = openCopy(dump);
  try {
    const broken = new Set([
      ...server
        .broken()
        .filter(({ object }) => object.kind === "trigger")
        .map(({ object }) => described(object)),
      ...(brokenViews ?? []).map(described),
    ]);
    server.drop(objects, signal, log);
    if (!brokenViews) return;
    for (const { object, reason } of server.broken()) {
      const name = described(object);
      if (broken.has(name)) log(`WARNING: ${name} cannot be used: ${reason}`);
      else throw new Error(`${name} needs something that is left out: ${reason}`);
    }
  } finally {
    server.close();
  }
}

/** The copy of a server, as somebody who may do everything there. */
export interface CopiedServer {
  run(sql: string): void;
  drop(objects: NamedObject[], signal: AbortSignal, log: (line: string) => void): void;
  /** Views that cannot be read, and triggers that would refuse every change. */
  broken(): BrokenObject[];
  close(): void;
}

export function openCopy(folder: string): CopiedServer {
  // These were read-only at the source, and get that back when they are loaded.
  using(join(folder, serverFile), (server) => server.exec("UPDATE schemas SET read_only = 0"));
  const { session, close } = openUnattended(folder);
  const run = (sql: string) => session.execute(sql);
  // What is dropped must not stay in pages that nobody uses.
  session.connection.database.pragma("secure_delete = on");
  run("SET foreign_key_checks = 0");
  return {
    run,
    drop(objects, signal, log) {
      for (const kind of kinds) {
        for (const object of objects.filter((one) => one.kind === kind)) {
          signal.throwIfAborted();
          try {
            run(`DROP ${kind.toUpperCase()} IF EXISTS ${nameOf(object)}`);
          } catch (cause) {
            const reason = (cause as Error).message;
            throw new Error(`${described(object)} is needed by others: ${reason}`, { cause });
          }
          log(`${described(object)} is left out`);
        }
      }
    },
    broken: () => brokenObjects(session, run),
    close,
  };
}

function brokenObjects(session: ServerSession, run: (sql: string) => void): BrokenObject[] {
  const { schemas } = session.connection;
  const found: BrokenObject[] = [];
  const attempt = (object: NamedObject, use: () => void) => {
    try {
      use();
    } catch (error) {
      found.push({ object, reason: (error as Error).message });
    }
  };
  for (const { name: schema } of schemas.all()) {
    const file = schemas.file(schema);
    for (const name of file.names("view")) {
      const view: NamedObject = { kind: "view", schema, name };
      attempt(view, () => run(`SELECT 1 FROM ${nameOf(view)} LIMIT 0`));
    }
    for (const trigger of file.objects("trigger")) {
      const table = file.object("table", trigger.table)!;
      attempt({ kind: "trigger", schema, name: trigger.name }, () =>
        tryTrigger(session, schema, table, trigger),
      );
    }
  }
  return found;
}
